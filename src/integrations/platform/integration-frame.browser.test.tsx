import { expect, test, vi } from 'vitest'
import { find, mount } from '@/ui/kit/mount'
import { IntegrationFrame } from './integration-frame'

vi.mock('./manifests', async (original) => ({
  ...(await original<object>()),
  integrationOrigin: () => window.location.origin,
}))

test('a service’s page is heard, strangers are not, and an export is always answered', async () => {
  const [openPage, closePage, onTokenWanted] = [vi.fn(), vi.fn(), vi.fn()]
  const exportPdf = vi.fn(async (id: string) => {
    if (id !== 'plan') throw new Error('No such document')
    return new Blob(['%PDF'])
  })
  const page = { dialogId: 'one', path: '/nowhere', payload: { scope: 'book' } }
  mount(<IntegrationFrame {...{ page, accessToken: 'token', openPage, closePage, onTokenWanted, exportPdf }} />)
  const frame = find<HTMLIFrameElement>('iframe').contentWindow as Window
  const post = vi.spyOn(frame, 'postMessage')
  const say = (data: object, source: Window | null = frame, origin = window.location.origin) =>
    window.dispatchEvent(new MessageEvent('message', { data, source, origin }))

  say({ type: 'request-init' }, window)
  say({ type: 'request-init' }, frame, 'https://evil.example')
  expect(onTokenWanted).not.toHaveBeenCalled()
  say({ type: 'request-init' })
  say({ type: 'open-webview-dialog', path: '/next', dialogId: 'two', title: 'Next' })
  say({ type: 'close-webview-dialog', dialogId: 'two' })
  expect(onTokenWanted).toHaveBeenCalledOnce()
  expect(openPage).toHaveBeenCalledWith({ path: '/next', dialogId: 'two', title: 'Next', payload: page.payload })
  expect(closePage).toHaveBeenCalledWith('two')

  say({ type: 'request-exported-pdf', bookId: 'plan', requestId: 1 })
  say({ type: 'request-exported-pdf', bookId: 'other', requestId: 2 })
  const answers = () => post.mock.calls.map(([message]) => message).filter(({ type }) => type === 'exported-pdf')
  await vi.waitFor(() => expect(answers()).toHaveLength(2))
  expect(answers()).toContainEqual(expect.objectContaining({ success: true, requestId: 1 }))
  expect(answers()).toContainEqual(
    expect.objectContaining({ success: false, message: 'No such document', requestId: 2 }),
  )
})
