package com.kvo.velmor.engine.service;

/** A request to the content store. The engine does not look into it, but hands it back with each answer. */
public class DataTask {}
