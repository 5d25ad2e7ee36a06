import { afterEach, expect, test, vi } from 'vitest'

const LOADER = 'https://files.example'
vi.hoisted(() =>
  Object.assign(globalThis, { customEnv: { fileLoaderOrigins: 'https://files.example https://b.example' } }),
)
const { LOADER_TIMEOUT_MS, loadFileThroughLoader } = await import('./file-loader')

const frame = () => document.querySelector('iframe')

/** What the loader's page posts; by default, from its own window and origin */
function answer(data: object, from: Partial<MessageEventInit> = {}): void {
  const id = new URL(frame()?.src ?? '').searchParams.get('id')
  const message = { type: 'quilloryPdf/fileLoaded', id, ...data }
  const event = new MessageEvent('message', { data: message, origin: LOADER, source: frame()?.contentWindow, ...from })
  window.dispatchEvent(event)
}

const load = () => loadFileThroughLoader({ url: 'https://x.example/a b', loader: `${LOADER}/load`, fileName: 'Plan' })

afterEach(() => {
  vi.useRealTimers()
  frame()?.remove()
})

test('takes the file from the frame that was asked, and from nobody else', async () => {
  const loading = load()
  expect(frame()?.src).toMatch(
    /^https:\/\/files\.example\/load\?id=[\da-f]{32}&url=https%253A%252F%252Fx\.example%252Fa%2520b$/,
  )
  answer({ arrayBuffer: new ArrayBuffer(1) }, { origin: 'https://b.example' })
  answer({ arrayBuffer: new ArrayBuffer(1) }, { source: window })
  answer({ arrayBuffer: new ArrayBuffer(1), id: 'other' })
  expect(frame()).not.toBeNull()
  answer({ data: `data:image/png;base64,${btoa('picture')}` })
  const file = await loading
  expect([file.name, file.type, await file.text(), frame()]).toEqual(['Plan', 'image/png', 'picture', null])
})

test.each([
  ['a script', 'javascript:alert(1)'],
  ['a foreign page', 'https://evil.example/load'],
  ['nothing', null],
])('opens no frame for %s', async (_, loader) => {
  await expect(loadFileThroughLoader({ url: 'https://x.example/a', loader })).rejects.toThrow('No file may be loaded')
  expect(frame()).toBeNull()
})

test('a loader that fails or stays silent ends the waiting', async () => {
  const failing = load()
  answer({ status: 'fail', error: 'gone' })
  await expect(failing).rejects.toBe('gone')
  vi.useFakeTimers()
  const silent = load()
  vi.advanceTimersByTime(LOADER_TIMEOUT_MS)
  await expect(silent).rejects.toThrow('not answered')
  expect(frame()).toBeNull()
})
