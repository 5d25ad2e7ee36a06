import { expect, test } from 'vitest'
import type { PageContentProps } from '@/canvas/viewer/page-content'
import { openBesidePages } from '../sample-screen'
import { PageContent } from './page-content'

const hadFont: boolean[] = []

/** As if the font never came */
function WithoutFont(props: PageContentProps) {
  hadFont.push(props.hasFont)
  return <PageContent {...props} hasFont={false} />
}

test('a page can be drawn on before the font of its markups has come', async () => {
  await openBesidePages([{}], () => null, undefined, WithoutFont)
  await expect.poll(() => document.querySelector('[data-playground]')).not.toBeNull()
  expect(hadFont[0]).toBe(false)
})
