import { createTabChannel } from '../messaging/tab-channel'
import { SECOND_MS } from '../values/numbers'

const COUNT_INTERVAL = 10 * SECOND_MS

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
  countTabs((count) => {
    context.probableNumberOfOtherTabs = count
  })
}

/** Asks the other tabs every 10 seconds; who answers within one second counts. */
function countTabs(onCount: (count: number) => void): void {
  const channel = createTabChannel('sentry-tabs')
  let count = 1
  channel.on('requestCount', () => channel.emit('acknowledge'))
  channel.on('acknowledge', () => {
    count += 1
  })
  function ask() {
    count = 1
    channel.emit('requestCount')
    setTimeout(() => onCount(count), SECOND_MS)
  }
  ask()
  setInterval(ask, COUNT_INTERVAL)
}
