import { expect, it, vi } from 'vitest'
import { setAuthHooks } from './http-client'
import { buildUploadForm, limitConcurrency, toUploadError, uploadFile } from './upload-requests'

const file = new File(['x'], 'a.txt')
/** An address that answers: this module's own. */
const good = import.meta.url
const upload = (address: string) =>
  new Promise((onSuccess, reject) => {
    const onFail = (failure: unknown) => reject(toUploadError(failure))
    uploadFile(() => address, {}, file, { method: 'GET', onSuccess, onFail })
  })

it('uploads one file after another, also after a failure', async () => {
  const results = await Promise.allSettled(['http://127.0.0.1:1/', '/missing', good].map(upload))
  expect(results.map((result) => (result.status === 'rejected' ? result.reason.uniqueCode : 'good'))).toEqual([
    'NETWORK_ERR',
    'HTTP_404',
    'good',
  ])
})

it('sends nothing that was cancelled while the token was awaited, and makes room for the next', async () => {
  const send = vi.spyOn(XMLHttpRequest.prototype, 'send')
  const onFail = vi.fn()
  const cancelRunning = uploadFile(() => '/', {}, file, { onFail })
  const cancelWaiting = uploadFile(() => '/', {}, file, { onFail })
  cancelWaiting()
  cancelRunning()
  expect(onFail.mock.calls.map(([error]) => error.uniqueCode)).toEqual(['CANCELLED_UPLOAD', 'CANCELLED_UPLOAD'])
  setAuthHooks({ getAuthToken: () => Promise.reject(new Error('not signed in')) })
  await expect(upload(good)).rejects.toThrow('not signed in')
  expect(send).not.toHaveBeenCalled()
  setAuthHooks({ getAuthToken: async () => null })
  await upload(good)
  expect(send).toHaveBeenCalledTimes(1)
})

it('starts waiting tasks in their order as room is made', () => {
  const started: string[] = []
  const ends: (() => void)[] = []
  const run = limitConcurrency((done, name: string) => {
    started.push(name)
    ends.push(done)
    return () => {}
  }, 2)
  const [cancelA] = ['a', 'b', 'c', 'd'].map((name) => run(name))
  cancelA?.()
  cancelA?.()
  expect(started).toEqual(['a', 'b', 'c'])
  ends[1]?.()
  expect(started).toEqual(['a', 'b', 'c', 'd'])
})

it('leaves out only absent fields of a form', () => {
  const form = buildUploadForm(file, { data: { a: undefined, b: 0, c: null, d: '' } })
  expect([...form.keys()]).toEqual(['b', 'c', 'd', 'file'])
})
