import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { dragActions } from './drag.mjs'
import { startProgram } from './program.mjs'
import { until } from './until.mjs'

const findFreePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address()
      server.close(() => resolve(port))
    })
  })

/** WebKitGTK, which has the engine of Safari. It needs a screen, though nobody sees it. */
export async function startWebKit({ width, height }) {
  const screen = ['-displayfd', '1', '-screen', '0', `${width}x${height}x24`, '-nolisten', 'tcp']
  const display = await startProgram('Xvfb', screen, { says: /^(\d+)\n/m })
  const env = { DISPLAY: `:${display}`, HOME: mkdtempSync(join(tmpdir(), 'webkit-')), LIBGL_ALWAYS_SOFTWARE: '1' }
  const port = await findFreePort()
  const driver = startProgram('WebKitWebDriver', [`--port=${port}`], { env })

  const ask = async (method, path, body) => {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) })
    const { value } = await answer.json()
    if (value?.error) throw new Error(`${value.error}: ${value.message}`)
    return value
  }
  await Promise.race([driver, until('the driver', () => ask('GET', '/status'))])
  const { sessionId } = await ask('POST', '/session', { capabilities: {} })
  const call = (path, body) => ask(body ? 'POST' : 'GET', `/session/${sessionId}/${path}`, body)
  await call('window/rect', { x: 0, y: 0, width, height })

  return {
    // The driver tells of none.
    errors: [],
    open: (url) => call('url', { url }),
    reload: () => call('refresh', {}),
    async run(expression) {
      const script = `const [done] = arguments; (${expression}).then((value) => done({ value }), (error) => done({ error: String(error) }))`
      const { value, error } = await call('execute/async', { script, args: [] })
      if (error) throw new Error(error)
      return value
    },
    drag: (points, button) => call('actions', { actions: dragActions(points, button) }),
    takePicture: () => call('screenshot'),
  }
}
