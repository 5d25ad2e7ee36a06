import type { startTestServer } from './test-server'

/**
 * Lets code of the page run in a test as if the server had sent it. Called before that code is imported, for it reads its
 * settings then.
 */
export function actAsPage({ url, environment }: Awaited<ReturnType<typeof startTestServer>>) {
  const stored = new Map<string, string>()
  const localStorage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  }
  const page = {
    localStorage,
    window: { localStorage, location: { origin: url } },
    customEnv: environment,
  }
  Object.assign(globalThis, page)
  return {
    stored,
    leave() {
      for (const name of Object.keys(page)) Reflect.deleteProperty(globalThis, name)
    },
  }
}
