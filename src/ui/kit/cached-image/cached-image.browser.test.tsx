import { beforeEach, expect, test, vi } from 'vitest'
import { appConfig } from '@/core/platform/environment'
import { storeDispatch, storeGetState } from '@/core/store/store'
import { serverAnswer } from '@/services/fake-server'
import { setAuthHooks } from '@/services/http-client'
import { find, mount } from '../mount'
import { ApiImage } from './cached-image'
import { clearImageCache, expireImage, fetchImage, imageUrlGroup } from './image-cache'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const pixel = () => serverAnswer(new Response(Uint8Array.from(atob(PIXEL), (c) => c.charCodeAt(0))))
const request = vi.fn<typeof fetch>()
const images = () => Object.keys(storeGetState().images)

beforeEach(async () => {
  await clearImageCache()
  request.mockReset().mockImplementation(async () => pixel())
  vi.stubGlobal('fetch', request)
  appConfig.apiUrl = 'https://api.test/api/v1'
  setAuthHooks({ getAuthToken: async () => 'secret' })
})

const authorizations = () => request.mock.calls.map(([, options]) => new Headers(options?.headers).get('authorization'))

test('only our own service gets the token', async () => {
  await fetchImage({ url: 'https://api.test/a.png' })
  await fetchImage({ url: 'https://elsewhere.test/a.png' })
  await fetchImage({ url: 'https://api.test.elsewhere.test/a.png' })
  expect(authorizations()).toEqual(['Bearer secret', null, null])
})

test('a picture is requested once, then comes from the disk', async () => {
  const url = 'https://api.test/120x160/a.png?size=1'
  const [first, second] = await Promise.all([fetchImage({ url }), fetchImage({ url })])
  expect(first).toBe(second)
  expect(String(request.mock.calls[0]?.[0])).toMatch(/size=1&bust=[\da-f]{32}$/)
  await vi.waitFor(async () => {
    // As after loading the page again: the memory is empty.
    storeDispatch('imagesSet', url, null)
    await fetchImage({ url })
    expect(request).toHaveBeenCalledOnce()
  })
})

test('expiring a picture forgets all its sizes', async () => {
  const sizes = ['https://api.test/120x160/a.png?v=1', 'https://api.test/240x320/a.png?v=2']
  expect(new Set(sizes.map(imageUrlGroup)).size).toBe(1)
  for (const url of [...sizes, 'https://api.test/b.png']) await fetchImage({ url })
  await expireImage(sizes[0] ?? '')
  expect(images()).toEqual(['https://api.test/b.png'])
  await fetchImage({ url: sizes[1] ?? '' })
  expect(request).toHaveBeenCalledTimes(4)
})

test('failures leave nothing behind', async () => {
  request.mockResolvedValueOnce(new Response('', { status: 404 })).mockResolvedValueOnce(new Response('no image'))
  await expect(fetchImage({ url: 'https://elsewhere.test/a.png' })).rejects.toThrow(
    'Could not load image from API [https://elsewhere.test/a.png] ',
  )
  expect(await fetchImage({ url: 'https://elsewhere.test/a.png' })).toBeNull()
  expect(images()).toEqual([])
})

test('shows a picture once it is there, and what stands for one that fails', async () => {
  const draw = mount(<ApiImage src="https://elsewhere.test/a.png" loading={<i />} error={<b />} />)
  find('i')
  await vi.waitFor(() => expect(find<HTMLImageElement>('img').src).toMatch(/^blob:/))
  request.mockRejectedValue(new TypeError('Failed to fetch'))
  draw(<ApiImage src="https://elsewhere.test/b.png" loading={<i />} error={<b />} />)
  await vi.waitFor(() => find('b'))
})
