// What stands around the page elsewhere: the native window and the phone shell, as far as the page speaks with them.
import { vi } from 'vitest'

type HostWindow = { chrome?: object | undefined; sendWebviewMessage?(message: object): void }
type Answers = Record<string, object | (() => object | Promise<object>)>

/** The native window, which answers each request by its table. Call it before anything that asks `isWebViewHost`. */
export function standInWindow(answers: Answers) {
  const page = globalThis as HostWindow
  const asked: string[] = []
  const before = page.chrome
  async function postMessage(text: string) {
    const { type, data } = JSON.parse(text) as { type: string; data?: { requestId?: string } }
    if (!data?.requestId) return
    asked.push(type)
    const answer = answers[type]
    const given = await (typeof answer === 'function' ? answer() : answer)
    page.sendWebviewMessage?.({ type: 'response', data: { ...given, requestId: data.requestId } })
  }
  page.chrome = { webview: { postMessage } }
  const leave = () => {
    page.chrome = before
  }
  return { asked, leave }
}

type Listener = (value?: unknown) => void
interface Place {
  readonly path: string
  readonly directory: string
}

/** The phone shell with its files, by "DOCUMENTS/Plan.pdf". Ends with `vi.unstubAllGlobals`. */
export function standInPhone(files = new Map<string, string>()) {
  const listeners: Record<string, Listener> = {}
  const addListener = (event: string, listener: Listener) => {
    listeners[event] = listener
  }
  const keyOf = ({ directory, path }: Place) => `${directory}/${path}`
  const readFile = vi.fn(async (place: Place) => {
    const data = files.get(keyOf(place))
    if (data === undefined) throw new Error('File does not exist.')
    return { data }
  })
  const Filesystem = {
    readFile,
    stat: async (place: Place) => ({ size: (await readFile(place)).data.length }),
    writeFile: vi.fn(async ({ data, ...place }: Place & { readonly data: string }) => {
      files.set(keyOf(place), data)
      return { uri: `file:///${keyOf(place)}` }
    }),
    deleteFile: vi.fn(async (place: Place) => void files.delete(keyOf(place))),
  }
  const App = { addListener, minimizeApp: vi.fn() }
  const Share = { share: vi.fn() }
  const Plugins = { App, Filesystem, Share, ViewIntent: { addListener } }
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, Plugins })
  const tell = (event: string, value?: unknown) => listeners[event]?.(value)
  return { ...Plugins, files, tell }
}
