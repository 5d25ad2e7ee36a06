import '@/core/store/store'
import '@/ui/style/global.css'
import axe from 'axe-core'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryRouter } from '@/core/navigation/browser-history'
import Showcase from './showcase-page'

let unmount = () => {}
afterEach(() => unmount())

async function open() {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.height = '100vh'
  const root = createRoot(container)
  unmount = () => {
    root.unmount()
    container.remove()
  }
  root.render(
    <HistoryRouter>
      <Showcase />
    </HistoryRouter>,
  )
  await expect.element(page.getByRole('heading', { name: 'Contents' })).toBeInTheDocument()
}

/** The check passes over text that is scrolled out of sight. */
function unfold() {
  for (let element = document.querySelector('main'); element; element = element.parentElement) {
    Object.assign(element.style, { height: 'auto', overflow: 'visible' })
  }
}

async function seriousFindings() {
  // Initials on all colours that people can have show the colours: some can't carry any text.
  const context = { include: document.body, exclude: ['#theme-tokens [aria-hidden]'] }
  const { violations } = await axe.run(context, { resultTypes: ['violations'] })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html.slice(0, 160)).join('\n  ')}`)
}

test.each([
  ['light', 'component'],
  ['dark', 'component'],
  ['light', 'older component'],
  ['dark', 'older component'],
])('in the %s theme every %s is accessible', async (mode, kit) => {
  await open()
  if (kit === 'older component') await userEvent.click(page.getByRole('switch', { name: 'Deprecated components' }))
  if (mode === 'dark') await userEvent.click(page.getByRole('button', { name: 'Switch to dark mode' }))
  unfold()
  // Colours fade over into the other theme.
  await new Promise((resolve) => setTimeout(resolve, 600))
  expect(await seriousFindings()).toEqual([])
})

test('the search finds sections by the names of their components', async () => {
  await open()
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search components' }), 'virtualized list')
  const sections = [...document.querySelectorAll('main > section')].map(({ id }) => id)
  expect(sections).toEqual(['lists'])
})
