import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { samplePdf } from '@/engine/sample-pdf'
import { find, mount } from '@/ui/kit/mount'
import { PdfViewer } from './pdf-viewer'

test('on a phone, what stands below the pages stays in its place while they load', async () => {
  await page.viewport(390, 800)
  mount(
    <div className="flex h-dvh flex-col">
      <div className="flex flex-col">
        <PdfViewer file={new File([samplePdf([{}])], 'a.pdf', { type: 'application/pdf' })} />
      </div>
      <p id="below">Open</p>
    </div>,
  )
  const top = () => find('#below').getBoundingClientRect().top
  const before = top()
  await expect.element(page.getByRole('img', { name: 'Page 1' })).toBeVisible()
  expect(top()).toBe(before)
})
