import { afterEach, expect, test, vi } from 'vitest'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { googleFontsApiKey: 'key' } }))
const { loadWebFonts } = await import('./web-fonts')

afterEach(() => vi.unstubAllGlobals())

test('the list is asked for once, and again after a failure; fonts of pictures are left out', async () => {
  const request = vi.fn().mockResolvedValueOnce(new Response('', { status: 403 }))
  vi.stubGlobal('fetch', request)
  expect((await loadWebFonts()).map(({ family }) => family)).toEqual(['Noto Sans'])

  const families = ['Roboto', 'Noto Color Emoji', 'Material Symbols Outlined', 'Iconsolata']
  const items = families.map((family) => ({ family, variants: ['regular'], files: {}, version: 'v1' }))
  request.mockResolvedValueOnce(Response.json({ items }))
  const lists = await Promise.all([loadWebFonts(), loadWebFonts()])
  for (const list of lists) expect(list.map(({ family }) => family)).toEqual(['Roboto', 'Iconsolata'])
  expect(request).toHaveBeenCalledTimes(2)
})
