import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { type AnnotationDraft, normalizeAnnotation } from '@/annotations/records'
import { pathCommands } from '@/core/geometry/path-commands'
import { mount } from '@/ui/kit/mount'
import { TextEditor, type TextRequest } from './inline-editors'
import { toMarkupRow } from './markup-rows'

const rowOf = (text: string, draft: AnnotationDraft = { type: 'text' }) =>
  toMarkupRow(normalizeAnnotation({ id: 'a', content: text, subject: text, ...draft }), {
    pageId: 'p',
    pageIndex: 0,
    pageLabel: undefined,
    authorOf: () => 'Ann',
    layerOf: () => 'General',
  })

test.each<[string, TextRequest['field'], 'setSubject' | 'setContent']>([
  ['Subject', 'subject', 'setSubject'],
  ['Content', 'content', 'setContent'],
])('%s: others may change it, or push its row out of the list, while somebody types', async (name, field, setter) => {
  const actions = { setContent: vi.fn(), setSubject: vi.fn(), setLabel: vi.fn() }
  const onClose = vi.fn()
  const request: TextRequest = { row: rowOf('Door'), field, name, anchor: new DOMRect(50, 50, 20, 20) }
  const editor = (row: TextRequest['row'] | undefined) => (
    <TextEditor request={request} row={row} actions={actions} onClose={onClose} />
  )
  const draw = mount(editor(request.row))
  const input = page.getByRole('textbox', { name })
  await expect.element(input).toHaveFocus()
  // Who has typed nothing sees what others write, and writes nothing.
  draw(editor(rowOf('Gate')))
  await expect.element(input).toHaveValue('Gate')
  await userEvent.keyboard('{End}way')
  draw(editor(undefined))
  await expect.element(input).toHaveFocus()
  await userEvent.keyboard('s')
  await page.getByRole('button', { name: 'Save' }).click()
  expect(actions[setter].mock.calls.map((call) => call.slice(1, 3))).toEqual([['Gateways', 'Gate']])
  expect(onClose).toHaveBeenCalled()
})

test('others see what is written in a small window as soon as its writer looks elsewhere, until it is cancelled', async () => {
  const setContent = vi.fn()
  const request: TextRequest = {
    row: rowOf('Door'),
    field: 'content',
    name: 'Content',
    anchor: new DOMRect(50, 50, 20, 20),
  }
  const actions = { setContent, setSubject: vi.fn(), setLabel: vi.fn() }
  const draw = mount(<TextEditor request={request} row={undefined} actions={actions} onClose={() => draw(null)} />)
  await expect.element(page.getByRole('textbox', { name: 'Content' })).toHaveFocus()
  await userEvent.keyboard('{End}way')
  dispatchEvent(new FocusEvent('blur'))
  const step = expect.any(String)
  expect(setContent.mock.calls).toEqual([[expect.anything(), 'Doorway', 'Door', step]])
  await userEvent.keyboard('s{Escape}')
  await vi.waitFor(() => expect(setContent.mock.calls[1]).toEqual([expect.anything(), 'Door', 'Doorway', step]))
  // Together, they are nothing to take back.
  expect(setContent.mock.calls[1]?.[3]).toBe(setContent.mock.calls[0]?.[3])
})

test('a comment on marked words begins at once where the markup holds none, as those of other programs', async () => {
  const setContent = vi.fn()
  const row = rowOf('', { type: 'textHighlight', geometry: [pathCommands.MVec2({ x: 0, y: 0 })] })
  const request: TextRequest = { row, field: 'content', name: 'Content', anchor: new DOMRect(50, 50, 20, 20) }
  const actions = { setContent, setSubject: vi.fn(), setLabel: vi.fn() }
  mount(<TextEditor request={request} row={row} actions={actions} onClose={vi.fn()} />)
  await expect.element(page.getByRole('textbox', { name: 'Content' })).toHaveFocus()
  await userEvent.keyboard('Please')
  await page.getByRole('button', { name: 'Save' }).click()
  expect(setContent.mock.calls[0]?.[1]).toBe('Please')
})
