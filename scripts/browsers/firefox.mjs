import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocket } from 'ws'
import { dragActions } from './drag.mjs'
import { startProgram } from './program.mjs'

/** Firefox, by its own WebDriver BiDi */
export async function startFirefox({ width, height }) {
  const folder = mkdtempSync(join(tmpdir(), 'firefox-'))
  const args = ['--headless', '--no-remote', '--profile', folder, '--remote-debugging-port=0']
  const address = await startProgram('firefox-esr', args, { env: { HOME: folder }, says: /BiDi listening on (\S+)/ })
  const socket = new WebSocket(`${address}/session`)
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))

  const errors = []
  // A page that is being left gives up what it loads, and reports that.
  let isLeaving = false
  const events = {
    'browsingContext.navigationStarted': () => (isLeaving = true),
    'browsingContext.navigationCommitted': () => (isLeaving = false),
    'log.entryAdded': ({ level, text }) => level === 'error' && !isLeaving && errors.push(text),
  }
  const calls = []
  socket.on('message', (data) => {
    const { id, type, result, error, message, method, params } = JSON.parse(data)
    if (type === 'event') events[method](params)
    else if (type === 'error') calls[id].reject(new Error(`${error}: ${message}`))
    else calls[id].resolve(result)
  })
  const call = (method, params) =>
    new Promise((resolve, reject) => {
      const id = calls.push({ resolve, reject }) - 1
      socket.send(JSON.stringify({ id, method, params }))
    })
  await call('session.new', { capabilities: {} })
  await call('session.subscribe', { events: Object.keys(events) })
  const { contexts } = await call('browsingContext.getTree', {})
  const { context } = contexts[0]
  await call('browsingContext.setViewport', { context, viewport: { width, height } })

  return {
    errors,
    open: (url) => call('browsingContext.navigate', { context, url, wait: 'complete' }),
    reload: () => call('browsingContext.reload', { context, wait: 'complete' }),
    async run(expression) {
      const answer = await call('script.evaluate', { expression, target: { context }, awaitPromise: true })
      if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.text)
      return answer.result.value
    },
    drag: (points, button) => call('input.performActions', { context, actions: dragActions(points, button) }),
    takePicture: async () => (await call('browsingContext.captureScreenshot', { context })).data,
  }
}
