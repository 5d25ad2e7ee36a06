import { newId } from '../values/ids'

/** What the page and the native window around it send each other. */
interface HostMessage {
  type: string
  data?: unknown
}

type HostWindow = { chrome?: { webview?: { postMessage(text: string): void } } }
type Answer = { requestId?: string }

const webView = (globalThis as HostWindow).chrome?.webview

/** Whether the page runs inside the desktop application. Only then may it post anything to the host. */
export function isWebViewHost(): boolean {
  return webView !== undefined
}

function postToHost(type: string, data?: unknown): void {
  webView?.postMessage(JSON.stringify({ type, data }))
}

// Only type and request are written to the console: answers carry the user's token.
function logMessage(direction: string, type: string, data: unknown) {
  console.info(`[WEBVIEW] ${direction}`, type, (data as Answer | undefined)?.requestId ?? '')
}

/** Returns the function that stops listening. */
function onHostMessage(type: string, handler: (message: HostMessage) => void): () => void {
  const listener = (event: Event) => {
    const message = (event as CustomEvent<HostMessage>).detail
    logMessage('receiving message', message.type, message.data)
    if (message.type === type) handler(message)
  }
  window.addEventListener('webviewMessage', listener)
  return () => window.removeEventListener('webviewMessage', listener)
}

/** Resolves with the data of the host's answer; a request that the host never answers stays pending. */
export function requestHost<Data = Record<string, unknown>>(type: string, data?: object): Promise<Data> {
  return new Promise((resolve) => {
    const requestId = newId()
    const stop = onHostMessage('response', (message) => {
      if ((message.data as Answer | undefined)?.requestId !== requestId) return
      stop()
      resolve(message.data as Data)
    })
    const request = { ...data, requestId }
    logMessage('sending req', type, request)
    postToHost(type, request)
  })
}

/** Called once at start-up; does nothing outside the host. */
export function initWebViewBridge(): void {
  if (!isWebViewHost()) return
  Object.assign(window, {
    sendWebviewMessage: (message: HostMessage) =>
      window.dispatchEvent(new CustomEvent('webviewMessage', { detail: message })),
  })
  onHostMessage('ping', () => postToHost('pong'))
  postToHost('ready')
}

let hostPlatformId: string | null = null

/** The host names its platform in the start address; the page keeps it, for the address changes. */
export function setHostPlatformId(id: string | null): void {
  hostPlatformId = id
}

/** @public */
export function getHostPlatformId(): string | null {
  return hostPlatformId
}
