/** What an application does, for a desk machine: {@link com.kvo.velmor.host.Phone} starts the engine and answers it. */
package com.kvo.velmor.host;
