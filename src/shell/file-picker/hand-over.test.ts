import { afterEach, expect, test, vi } from 'vitest'
import { appConfig } from '@/core/platform/environment'
import { exportDocument } from '@/document-actions/export'
import { handOver } from './hand-over'

vi.mock('@/document-actions/export', () => ({ exportDocument: vi.fn() }))
afterEach(() => vi.unstubAllGlobals())

test('an add-on of an allowed site gets each file, and the end even when one fails', async () => {
  const postMessage = vi.fn()
  vi.stubGlobal('window', { opener: { postMessage } })
  Object.assign(appConfig, { addOnOrigins: 'https://mail.example' })
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const file = new File([], 'Plan.pdf')
  vi.mocked(exportDocument).mockRejectedValueOnce(new Error('lost')).mockResolvedValueOnce(file)
  await handOver(['lost', 'plan'])
  const type = 'quilloryPdf/picker'
  expect(postMessage.mock.calls).toEqual([
    [{ type, action: 'onFile', file }, 'https://mail.example'],
    [{ type, action: 'onDone' }, 'https://mail.example'],
  ])
})
