import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { bearWithTranslation } from './page-translation'

/** As browsers do it: with one step or two, and back again when the user wants to see the original */
const TRANSLATORS: Readonly<Record<string, (text: Text, translation: Element) => void>> = {
  'in its place': (text, translation) => text.replaceWith(translation),
  'before it goes': (text, translation) => {
    text.before(translation)
    text.remove()
  },
  'and back': (text, translation) => {
    text.replaceWith(translation)
    queueMicrotask(() => translation.replaceWith(text.data))
  },
}

function translateTexts(root: Element, replace: (text: Text, translation: Element) => void): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) {
    const translation = document.createElement('font')
    translation.append(text.data)
    replace(text, translation)
  }
}

const Sample = ({ count, isOpen }: { readonly count: number; readonly isOpen: boolean }) => (
  <p>
    {isOpen && 'Open: '}
    {count} selected
    {isOpen && <b> of all</b>}
    {count > 1 && ' documents'}
  </p>
)

bearWithTranslation()
test.each(Object.entries(TRANSLATORS))('texts of a translated page change, come and go: %s', async (_name, replace) => {
  const container = document.body.appendChild(document.createElement('div'))
  const root = createRoot(container)
  const draw = (count: number, isOpen: boolean) =>
    flushSync(() => root.render(<Sample count={count} isOpen={isOpen} />))
  draw(1, true)
  const show = async (count: number, isOpen: boolean, text: string) => {
    translateTexts(container, replace)
    await new Promise((resolve) => setTimeout(resolve))
    draw(count, isOpen)
    await expect.poll(() => container.textContent).toBe(text)
  }
  await show(2, true, 'Open: 2 selected of all documents')
  await show(3, false, '3 selected documents')
  await show(1, true, 'Open: 1 selected of all')
  await show(1, false, '1 selected')
  translateTexts(container, replace)
  root.unmount()
  await expect.poll(() => container.textContent).toBe('')
})
