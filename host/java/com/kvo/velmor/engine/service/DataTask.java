package com.kvo.velmor.engine.service;

/**
 * A request to the content store. The engine does not look into it, but hands it back with each callback of the answer:
 * callbackStoreOpenCatalogStart, callbackAddBundle for each item, and callbackStoreOpenCatalogFinal at the end. In long
 * lists callbackStoreOpenCatalogResult and a new start come in between. A download tells how far it is by
 * callbackContentStoreUpdateProgress, and its answer has "downloadcomplete" when all is there. The store does one thing
 * at a time: a new request takes the place of one that still runs, but for a download. This goes on, but tells the
 * task of the newer request from then on.
 *
 * <p>An item has the long "id", "name", "info", "coverage" and "countrycode", the ints "type", "totalsize" and
 * "availablesize" (the low 32 bits of the bytes), "clientversionmajor" and "clientversionminor" of what is installed,
 * and "iscontentavailable" when that is complete. One of the store also has "iscatalog" for a folder, "level" for its
 * depth, "storeversionmajor", "storeversionminor", and "upgradable" when an installed map has another version.
 *
 * <p>A failure is an item with an "errorcode": -28 when the store does not open, -2 without a connection, -4 when
 * cancelled, else -1.
 */
public class DataTask {}
