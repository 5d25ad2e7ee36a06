import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { getHistory } from '@/core/navigation/browser-history'
import { standInPhone } from '@/core/platform/stand-in-hosts'
import { openFile } from '@/document-actions/open-file'
import { samplePdf } from '@/engine/sample-pdf'
import { SCREENS } from '@/screens'
import { mount } from '@/ui/kit/mount'
import { App } from '../app'

test('on a phone, a file from another application leaves the way to signing in free', async () => {
  standInPhone()
  mount(<App screens={SCREENS} />)
  void openFile(new File([samplePdf([{}])], 'Plan.pdf', { type: 'application/pdf' }))
  await expect.poll(() => getHistory().location.pathname).toMatch(/documents/)
  await page.getByRole('button', { name: 'Log in with account' }).click()
  vi.unstubAllGlobals()
})
