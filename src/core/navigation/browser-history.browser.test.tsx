/*
 * Runs the page history against the real browser address, with only the breadcrumb function
 * mocked. The tests share one history, since `getHistory` makes it once, so each begins by pushing
 * the address it needs. The breadcrumb test counts calls exactly and nothing clears the mock, so
 * it must stay first.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { useLocation } from 'react-router'
import { afterAll, expect, test, vi } from 'vitest'
import {
  getHistory,
  HistoryRouter,
  pushLocation,
  replaceLocation,
  resolveLocation,
  useSearchParam,
  useSearchParamState,
  withSearchParams,
} from './browser-history'

/**
 * Mocks are hoisted above the imports, so the function they use must be hoisted too.
 */
const addBreadcrumb = vi.hoisted(() => vi.fn())
vi.mock('../diagnostics/crash-reporting', () => ({ addBreadcrumb }))

const start = window.location.href
afterAll(() => window.history.replaceState(null, '', start))

test('every navigation but a replacement leaves a trace, without its secrets', () => {
  pushLocation('/documents/links/s3cret/consume?code=1#x')
  replaceLocation('/documents')
  expect(addBreadcrumb).toHaveBeenCalledExactlyOnceWith({
    level: 'debug',
    category: 'router',
    message: 'PUSH "/documents/links/:token/consume..."',
    data: { action: 'PUSH', fullPath: '/documents/links/:token/consume' },
  })
})

test('builds locations step by step', () => {
  pushLocation('/documents?a=1&c=3')
  // The first step turns "?a=1&c=3" into "?c=3&b=2"; the second receives that result and overrides
  // just the hash.
  expect(resolveLocation([withSearchParams({ a: null, b: 2 }), () => ({ hash: '#5' })])).toMatchObject({
    pathname: '/documents',
    search: '?c=3&b=2',
    hash: '#5',
  })
})

const seen: { set?: (value: string) => void } = {}

function Tab() {
  const [tab, setTab] = useSearchParamState('tab', (address) => getHistory().push(address))
  seen.set = setTab
  return <output>{`${tab} at ${useLocation().pathname}`}</output>
}

function Other() {
  return <i>{useSearchParam('other') ?? 'none'}</i>
}

test('screens follow the address, back button included', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  pushLocation('/settings?other=1')
  flushSync(() =>
    root.render(
      <HistoryRouter>
        <Tab />
        <Other />
      </HistoryRouter>,
    ),
  )
  const shown = () => document.querySelector('output')?.textContent
  expect(shown()).toBe('null at /settings')
  // Flushing commits the new render before the next line reads the DOM.
  flushSync(() => seen.set?.('pages'))
  expect(shown()).toBe('pages at /settings')
  expect(window.location.search).toBe('?other=1&tab=pages')
  // Going back completes asynchronously, so the result has to be awaited.
  getHistory().goBack()
  await vi.waitFor(() => expect(shown()).toBe('null at /settings'))
  // The setter rewrites the whole query, so the reader of `other` must keep its value.
  flushSync(() => seen.set?.(''))
  expect(document.querySelector('i')?.textContent).toBe('1')
  root.unmount()
})
