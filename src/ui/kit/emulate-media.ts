import { cdp } from 'vitest/browser'

type Feature = 'prefers-reduced-motion' | 'forced-colors'

/** For tests: a setting of the user's system. An empty value takes it back. */
export async function emulateMedia(name: Feature, value: string): Promise<void> {
  const session = cdp() as unknown as { send: (method: string, params: object) => Promise<unknown> }
  await session.send('Emulation.setEmulatedMedia', { features: [{ name, value }] })
}
