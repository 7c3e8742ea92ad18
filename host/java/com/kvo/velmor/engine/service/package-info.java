/** What goes with a request to the content store. */
package com.kvo.velmor.engine.service;
