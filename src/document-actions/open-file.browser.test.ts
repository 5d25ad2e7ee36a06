import { createElement } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { BadInputError, LimitReachedError } from '@/core/errors'
import { getHistory } from '@/core/navigation/browser-history'
import { openLocalFile } from '@/sync/local-documents'
import { find, mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { OpenButton } from './open-button'
import { openFile } from './open-file'

vi.mock(import('@/sync/local-documents'), async (load) => ({ ...(await load()), openLocalFile: vi.fn() }))

afterEach(() => vi.restoreAllMocks())

test('whoever opens a drawing that becomes no PDF hears why, or is led to the tool that makes them', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  mount(createElement(Messages))
  const drawing = new File(['AC1032'], 'House.dwg')
  const refusal = new BadInputError('BAD_INPUT_REASON_UNKNOWN', '').withData({ reason: 'It holds only solid bodies.' })
  vi.mocked(openLocalFile).mockRejectedValueOnce(refusal)
  await openFile(drawing)
  await expect.element(page.getByText('"House.dwg" could not be opened. It holds only solid bodies.')).toBeVisible()

  vi.mocked(openLocalFile).mockRejectedValueOnce(new LimitReachedError('LIMIT_REACHED_RATE_LIMIT', ''))
  await openFile(drawing)
  await page.getByRole('button', { name: 'DWG to PDF' }).click()
  expect(getHistory().location.pathname).toBe('/pdf-tools/convert-dwg-to-pdf')
})

test('drawings can be picked where files are opened', () => {
  mount(createElement(OpenButton))
  expect(find<HTMLInputElement>('input').accept).toContain('.dwg')
})
