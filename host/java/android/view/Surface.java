package android.view;

/** In place of the phone's window surface, of which the engine uses nothing. */
public class Surface {}
