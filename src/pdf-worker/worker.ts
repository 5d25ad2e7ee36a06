// The worker's entry. Everything that reads, draws or writes PDF runs in here, but nothing of it stands in this file:
// others would import it from here, and WebKit runs a worker's first file once more for them.

// The engine is large: it is on its way while the rest of the worker loads.
const engine = WebAssembly.compileStreaming(fetch(new URL('../engine/interruptible-pdfium.wasm', import.meta.url)))

Promise.all([import('./serving'), engine])
  .then(([{ serve }, program]) => serve(program))
  // Reaches the page, which waits for this worker and then starts another one.
  .catch(reportError)
