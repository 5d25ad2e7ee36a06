/*
 * Checks how the boundaries react to a component that throws and to a part that can't be fetched.
 * The crash reports are replaced by mocks, and flags or a mutable object let a test fail first and
 * remove the cause later. Each component test mounts a failing part, looks at what the user or the
 * report gets, then cures the fault and expects the part to work. Recovery takes several steps, so
 * most results are waited for.
 */
import { Suspense, useState } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type LazyPart, lazyPart } from '@/core/async/load-part'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { find, mount } from '../kit/mount'
import { DialogBoundary, ErrorBoundary, handleBoundaryError } from './error-boundary'

/**
 * Vitest moves vi.mock above the imports, so the object that its factory returns has to be hoisted
 * as well.
 */
const reports = vi.hoisted(() => ({ addBreadcrumb: vi.fn(), reportBoundaryError: vi.fn(), reportError: vi.fn() }))
vi.mock('@/core/diagnostics/crash-reporting', () => reports)

beforeEach(() => {
  // React logs errors that a boundary catches; these are expected here and would fill the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  for (const report of Object.values(reports)) report.mockReset()
})

/**
 * The fault is an object so that a test can cure it in place, without mounting with new props.
 */
function Part({ fault }: { fault: { message: string | null } }) {
  if (fault.message) throw new Error(fault.message)
  return <p>Works</p>
}

test('a failed part can be tried again once the cause is gone', () => {
  const fault: { message: string | null } = { message: 'Broken' }
  mount(
    <ErrorBoundary variant="small">
      <Part fault={fault} />
    </ErrorBoundary>,
  )
  expect(find('[role=alert]').textContent).toContain('Oops! An error occured.')
  expect(reports.reportBoundaryError.mock.calls[0]?.[0]).toMatchObject({
    message: 'App crashed!  An ErrorBoundary caught an error.',
    cause: { message: 'Broken' },
  })
  // Cured before the click, because the button makes the boundary render the part again.
  fault.message = null
  find('button').click()
  return vi.waitFor(() => expect(find('p').textContent).toBe('Works'))
})

test('a part that could not be fetched is requested again when the user tries again, or the connection is back', async () => {
  let isReachable = false
  // While unreachable, the request rejects; afterwards it answers with the page as it is now,
  // which doesn't look like a new version.
  vi.stubGlobal('fetch', async () => {
    if (!isReachable) throw new Error('Failed to fetch')
    return new Response(document.documentElement.outerHTML)
  })
  let isOnline = false
  const fetchPart = vi.fn(async () => {
    if (!isOnline) throw new Error('Failed to fetch dynamically imported module: /x.js')
    return () => <p>Works</p>
  })
  const Late = lazyPart(fetchPart, 1)
  mount(
    <ErrorBoundary variant="small">
      <Suspense>
        <Late />
      </Suspense>
    </ErrorBoundary>,
  )
  await vi.waitFor(() => expect(find('[role=alert]')).not.toBeNull())
  find('button').click()
  // The first call came from mounting and failed; the second proves that the button requests the
  // part again instead of repeating the stored failure.
  await vi.waitFor(() => expect(fetchPart).toHaveBeenCalledTimes(2))
  // No click follows from here on: the boundary has to notice by itself that the connection is
  // back.
  isOnline = true
  isReachable = true
  await vi.waitFor(() => expect(find('p').textContent).toBe('Works'))
  vi.unstubAllGlobals()
})

test('a piece of the program that fails to load is a fault only the second time', () => {
  // The first failure is remembered in localStorage, so a leftover entry would make the first call
  // below count as the second.
  localStorage.removeItem('moduleImportError')
  const failure = new Error('Failed to fetch dynamically imported module: /x.js')
  handleBoundaryError(failure, '')
  expect(reports.reportBoundaryError).not.toHaveBeenCalled()
  handleBoundaryError(failure, '')
  expect(reports.reportBoundaryError.mock.calls[0]?.[0].message).toBe('Got a module import error twice.')
})

function Opener({ Late }: { readonly Late: LazyPart<object> }) {
  const [isOpen, setOpen] = useState(false)
  // A failure sets isOpen back to false, which removes the part; the next click then mounts it
  // afresh. aria-expanded lets the test see this state.
  return (
    <>
      <button type="button" aria-expanded={isOpen} onClick={() => setOpen(true)} />
      <DialogBoundary onFail={() => setOpen(false)}>{isOpen && <Late />}</DialogBoundary>
    </>
  )
}

// The page that the server answers with decides the advice: the same page points to the
// connection, one with another script to a new version.
test.each([
  ['Check your connection', () => document.documentElement.outerHTML],
  ['new version', () => '<script type="module" src="/new.js">'],
])(
  'a dialog that could not be fetched closes ("%s"), and opens when it is asked for again',
  async (advice, getPage) => {
    vi.stubGlobal('fetch', async () => new Response(getPage()))
    // Objects to leaving the page during the test. onTestFinished removes the listener even when
    // an expectation fails.
    const keepPage = (event: Event) => event.preventDefault()
    window.addEventListener('beforeunload', keepPage)
    onTestFinished(() => window.removeEventListener('beforeunload', keepPage))
    const tell = vi.fn()
    setErrorDisplay(tell)
    let isOnline = false
    // Created inside the test, so each case starts with a part that has not been fetched yet.
    const Late = lazyPart(async () => {
      if (!isOnline) throw new Error('Failed to fetch dynamically imported module: /x.js')
      return () => <p>Works</p>
    }, 1)
    mount(<Opener Late={Late} />)
    find('button').click()
    await vi.waitFor(() =>
      expect(tell).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(advice), 'open a dialog'),
    )
    await vi.waitFor(() => expect(find('button').ariaExpanded).toBe('false'))
    isOnline = true
    // The click is repeated with each attempt, since a dialog that failed again has closed and
    // must be asked for anew.
    await vi.waitFor(() => {
      find('button').click()
      expect(find('p').textContent).toBe('Works')
    })
    vi.unstubAllGlobals()
  },
)
