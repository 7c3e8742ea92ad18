package com.kvo.velmor.tests;

import java.lang.annotation.Retention;
import java.lang.annotation.RetentionPolicy;

/** Marks a method of a {@link Suite}. */
@Retention(RetentionPolicy.RUNTIME)
@interface Test {}
