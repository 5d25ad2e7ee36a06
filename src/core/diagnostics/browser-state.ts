/** Keeps one object up to date that every report carries along: many faults come from hidden or closing pages. */
export function startBrowserStateContext(attach: (context: Record<string, unknown>) => void): void {
  const context = {
    hidden: document.hidden,
    readyState: document.readyState,
    beforeunloadDispatched: false,
    unloadDispatched: false,
    probableNumberOfOtherTabs: 1,
  }
  attach(context)

  document.addEventListener('visibilitychange', () => {
    context.hidden = document.hidden
  })
  document.addEventListener('readystatechange', () => {
    context.readyState = document.readyState
  })
  window.addEventListener('beforeunload', () => {
    context.beforeunloadDispatched = true
  })
  window.addEventListener('unload', () => {
    context.unloadDispatched = true
  })
}
