import java.awt.image.BufferedImage;
import java.io.File;
import java.io.IOException;
import java.util.Arrays;
import java.util.Collections;
import java.util.HashMap;
import java.util.HashSet;
import java.util.Map;
import java.util.Set;
import java.util.stream.IntStream;
import javax.imageio.ImageIO;

/** CheckPictures FILES: each shows a map of its own, which is dark when its name says "night" and bright otherwise. */
public class CheckPictures {
    public static void main(String[] files) throws IOException {
        Set<Integer> seen = new HashSet<>();
        for (String file : files) {
            BufferedImage image = ImageIO.read(new File(file));
            int[] pixels = image.getRGB(0, 0, image.getWidth(), image.getHeight(), null, 0, image.getWidth());
            Map<Integer, Integer> counts = new HashMap<>();
            for (int pixel : pixels) counts.merge(pixel, 1, Integer::sum);
            double green = Arrays.stream(pixels).map(pixel -> pixel >> 8 & 0xFF).average().orElseThrow();

            check(counts.size() >= 8 && Collections.max(counts.values()) < 0.9 * pixels.length, file + " is blank");
            check(green < 128 == file.contains("night"), file + " has the wrong time of day");
            if (file.contains("pick-")) check(countGreys(pixels, 64, 100) > 3000, file + " has no balloon");
            check(seen.add(Arrays.hashCode(pixels)), file + " repeats another picture");
        }
    }

    private static long countGreys(int[] pixels, int darkest, int lightest) {
        return Arrays.stream(pixels).filter(pixel -> IntStream.of(0, 8, 16)
                .map(shift -> pixel >> shift & 0xFF).allMatch(value -> value >= darkest && value <= lightest)).count();
    }

    private static void check(boolean condition, String fault) {
        if (condition) return;
        System.out.println(fault);
        System.exit(1);
    }
}
