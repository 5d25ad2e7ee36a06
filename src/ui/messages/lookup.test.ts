/*
 * Checks how messages are looked up, filled with values and shown, by rendering them to static
 * markup and comparing strings. The table covers lookups that succeed, and the single tests after
 * it cover missing values, missing keys and messages made by functions. A mock stands in as the
 * error reporter around each test, so that a failed lookup can be seen as a call.
 */
import { createElement, type ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setErrorReporter } from '@/core/errors'
import { getFunctionMessage, getProjectsRichMessage, getRichMessage, type MessageKey, T, type TProps } from './lookup'

const report = vi.fn()
beforeEach(() => setErrorReporter(report))
// The mock is shared by the whole file. Its calls are cleared here, or the table's check for no
// report would see those of an earlier test.
afterEach(() => {
  setErrorReporter(undefined)
  report.mockReset()
})

const show = (props: TProps) => renderToStaticMarkup(createElement(T, props))
/**
 * The wrapping paragraph lets a bare string or a fragment be rendered, so results are checked with
 * `toContain`.
 */
const showNode = (node: ReactNode) => renderToStaticMarkup(createElement('p', null, node))

test.each<[what: string, props: TProps, shown: string]>([
  ['a value', { t: 'builder.document.pagesCount', count: 1 }, '1 page'],
  ['the plural', { t: 'builder.document.pagesCount', isPlural: true, count: 5 }, '5 pages'],
  ['zero', { t: 'builder.action.select.count', count: 0 }, '0 selected'],
  ['literal text unchanged', { t: '!{name}\nand "more"' }, '{name}\nand &quot;more&quot;'],
  ['a key from pieces', { children: ['templates.grid.', 'music', '.title'] }, 'Music'],
  [
    'line breaks and a value',
    { t: 'canvas.annotationsHistory.title.focusedDocument', selection: 'Plan' },
    'No markups or<br/>annotations found in <br/>Plan',
  ],
  [
    'an element in its place',
    { t: 'submenu.autoSync.on.title', autoUpload: createElement('b', null, 'auto-upload') },
    'Work across devices with <b>auto-upload</b>',
  ],
  ['nothing without a key', {}, ''],
])('shows %s', (_, props, shown) => {
  // Expected strings are markup: quotes come out as `&quot;` and a line break as `<br/>`.
  expect(show(props)).toBe(shown)
  expect(report).not.toHaveBeenCalled()
})

test('a missing value warns and leaves the rest of the text', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The space at the start is the one that followed the missing `status`. The text around a gap is
  // left as it is, and `userName` is still filled in.
  expect(show({ t: 'canvas.annotations.memberToggle', userName: 'Ada' })).toBe(' Ada&#x27;s annotations')
  expect(warn).toHaveBeenCalledExactlyOnceWith('[TRANSLATION] missing translation variable', 'status')
  warn.mockRestore()
})

test('a missing plural is reported and shows nothing', () => {
  // The plural is a key of its own, made by adding '.plural'. `T` does not fall back to the
  // singular.
  expect(show({ t: 'actions.copy', isPlural: true })).toBe('')
  expect(report.mock.calls[0]?.[0].message).toContain('"actions.copy.plural"')
})

test('a misspelt key does not compile', () => {
  // @ts-expect-error
  const misspelt: MessageKey = 'actions.coppy'
  // At run time the unknown key gives an empty text, for which `T` renders null.
  expect(show({ t: misspelt })).toBe('')
})

test('messages with counts choose their words', () => {
  expect(getFunctionMessage('selectionMenu.selectedCount')({ count: 1 })).toBe('1 annotation selected')
  expect(getFunctionMessage('selectionMenu.selectedCount')({ count: 0 })).toBe('0 annotations selected')
  const moved = getRichMessage('tagFolders.notifications.movedSuccessfully')
  expect(moved({ count: 1, intoFolder: 'Home' })).toBe('Moved document into "Home"')
  expect(moved({ count: 3, intoFolder: 'Invoices' })).toBe('Moved 3 documents into "Invoices"')
  const confirm = getProjectsRichMessage('organization.adminAnnotationDelete.confirmDescription')
  expect(showNode(confirm({ count: 3 }))).toContain(
    'delete <b>3 markups</b> created by other users? They will be <b>permanently</b> deleted',
  )
})
