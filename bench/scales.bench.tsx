/*
 * Times how long it takes to apply a scale to a document of 2,000 pages, from the press on the
 * button in the dialog until that dialog is no longer open. The pages are put into the store
 * first, then the dialog is mounted once and opened again through the banner for each of five
 * rounds.
 */
import { describe } from 'vitest'
import { page } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { PageScaleDialog } from '@/document-screen/scales/page-scale-dialog/page-scale-dialog'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { openScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { figure } from './figure'
import { nextFrame, untilPainted, withScreen } from './screen'

const documentKey = { documentId: 'scaled' }
const dimensions = pageDimensionsFromCrop([0, 800, 600, 0], 0)

/**
 * Compares only the beginning, so text after the label does no harm. Without a match nothing is
 * clicked.
 */
const press = (role: string, text: string) =>
  [...document.querySelectorAll<HTMLElement>(`[role=dialog] ${role}`)]
    .find(({ textContent }) => textContent?.startsWith(text))
    ?.click()

/** From the press on the button until the dialog has gone, the best of some: the others were disturbed. */
async function applyToAll(): Promise<number> {
  openScaleBanner()
  // The choice exists only once the dialog has been rendered, and the second wait lets the choice
  // take effect before the clock starts.
  await untilPainted()
  press('[role=radio]', 'All pages')
  await untilPainted()
  const start = performance.now()
  press('button', 'Apply scale')
  // Looks at the state, not the element, so a dialog that is still fading out counts as gone.
  while (document.querySelector('[role=dialog][data-state=open]')) await nextFrame()
  return performance.now() - start
}

describe('page scales', () => {
  figure('a scale for 2,000 pages', {
    unit: 'ms',
    limit: 200,
    async measure() {
      await page.viewport(1000, 950)
      const pages = Array.from({ length: 2000 }, (_, index) => ({ id: `scaled${index}`, index, dimensions }))
      setDocumentPages(documentKey.documentId, pages)
      return withScreen(<PageScaleDialog documentKey={documentKey} />, async () => {
        const times: number[] = []
        // The rounds run one after another, as they share the one dialog.
        for (let i = 0; i < 5; i++) times.push(await applyToAll())
        return Math.min(...times)
      })
    },
  })
})
