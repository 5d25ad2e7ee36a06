import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SERVER_WORD } from '@/core/platform/server-word'
import { newId } from '@/core/values/ids'
import { putDocumentFile } from '../storage/browser-storage'
import {
  annotationImageResources,
  annotationResourceStore,
  getAnnotationResourceBlob,
  insertAnnotationImage,
  loadAnnotationImage,
  saveAnnotationResource,
} from './resources'

vi.hoisted(() => {
  // The addresses of the services are read when their module is loaded.
  Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/api/v1' } })
})

const svg = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>'], { type: 'image/svg+xml' })
const request = vi.spyOn(globalThis, 'fetch')
const answerJson = (body: unknown) => Response.json(body, { headers: { [SERVER_WORD.name]: SERVER_WORD.value } })

let key = ''
beforeEach(() => {
  key = newId()
  request.mockReset()
})
afterEach(() => annotationResourceStore.clear())

it('reads resources and local documents, and gives null for what is not a file', async () => {
  await saveAnnotationResource(key, { file: svg }, { documentId: 'doc' })
  expect((await getAnnotationResourceBlob(key))?.type).toBe('image/svg+xml')
  await saveAnnotationResource(key, { file: 'text' as never })
  expect(await getAnnotationResourceBlob(key)).toBeNull()
  await putDocumentFile(key, 'application/pdf', new TextEncoder().encode('x%PDFx').subarray(1, 5))
  const local = await getAnnotationResourceBlob(key, 'store:/documents/x')
  expect([local?.type, await local?.text()]).toEqual(['application/pdf', '%PDF'])
  expect(await getAnnotationResourceBlob(newId(), 'store:/documents/x')).toBeNull()
})

it('downloads a picture once for all who show it, and keeps a copy', async () => {
  await saveAnnotationResource(key, { file: new Blob(['damaged']) })
  request.mockImplementation(async (url) =>
    String(url).includes('/resources/') ? answerJson({ uri: 'https://files.test/a' }) : new Response(svg),
  )
  const images = await Promise.all([1, 2].map(() => annotationImageResources.get(key, key, true)))
  expect(images[0]).toBe(images[1])
  expect(request).toHaveBeenCalledTimes(2)
  expect((await getAnnotationResourceBlob(key))?.size).toBe(svg.size)
})

it('says why there is no picture, and caches none that can not be shown', async () => {
  const codeOf = (allowDownload: boolean) =>
    loadAnnotationImage(key, allowDownload).then(
      () => 'loaded',
      ({ uniqueCode, message, data }) => `${uniqueCode} ${message} ${data?.status ?? ''}`,
    )
  expect(await codeOf(false)).toMatch(/^NOT_FOUND_ANNOTATION_RESOURCE/)
  expect(request).not.toHaveBeenCalled()
  request.mockResolvedValueOnce(answerJson({}))
  expect(await codeOf(true)).toMatch(/^NOT_FOUND_RESOURCE_URI/)
  const withUri = () => request.mockResolvedValueOnce(answerJson({ uri: 'https://files.test/a' }))
  withUri().mockResolvedValueOnce(new Response('', { status: 410 }))
  expect(await codeOf(true)).toMatch(/Failed to download annotation resource 410$/)
  withUri().mockResolvedValueOnce(new Response('no picture'))
  expect(await codeOf(true)).toMatch(/is not a loadable image/)
  expect(await annotationResourceStore.has(key)).toBe(false)
})

it('shares a picture that was just added', async () => {
  const { resource } = insertAnnotationImage(key, svg)
  expect(await annotationImageResources.get(key, key, false)).toBe(resource)
})
