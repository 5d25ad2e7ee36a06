import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { createVirtualDocumentAction, getVirtualDocument } from '@/documents/operations/document-edits'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { samplePdf } from '@/engine/sample-pdf'
import { mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { addToVirtualDocument, applyPageHistory } from '../../document-builder/page-history'
import { RunButtons } from '../start-page/start-page'
import { type RunningTool, ToolContext } from './tool-context'
import { PdfToolPage } from './tool-page'

const pdf = (name: string, bytes: BlobPart = samplePdf([{ content: '0 0 9 9 re f' }])) =>
  new File([bytes], name, { type: 'application/pdf' })

function choose(...files: File[]): void {
  const input = document.querySelector<HTMLInputElement>('input[type=file]')
  const data = new DataTransfer()
  for (const file of files) data.items.add(file)
  if (input) input.files = data.files
  input?.dispatchEvent(new Event('change', { bubbles: true }))
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(() => pushLocation('/'))

test('files go through one tool into the next, and the damaged one is named', async () => {
  const changeTool = vi.fn()
  const draw = mount(null)
  const show = (name: string) =>
    draw(
      <>
        <PdfToolPage isModal name={name} onToolChange={changeTool} />
        <Messages />
      </>,
    )
  show('flatten-pdf')
  await expect.element(button('Flatten')).toBeDisabled()
  choose(pdf('good.pdf'), pdf('bad.pdf', 'nonsense'))
  await expect.element(page.getByText('bad.pdf: it is not a PDF')).toBeVisible()
  await userEvent.click(button('Flatten'))
  await expect.element(page.getByText('good-flattened.pdf')).toBeVisible()

  await userEvent.click(button('Compress PDFs'))
  expect(changeTool).toHaveBeenLastCalledWith('compress-pdf')
  show('compress-pdf')
  await userEvent.click(button('Compress'))
  await expect.element(page.getByText('good-flattened-compressed.pdf')).toBeVisible()

  // Back where these files come from
  await userEvent.click(button('Back to edit'))
  expect(changeTool).toHaveBeenLastCalledWith('flatten-pdf')
})

test('whoever leaves a tool and comes back finds files and settings as they were', async () => {
  const draw = mount(<PdfToolPage name="watermark-pdf" />)
  await expect.element(button('Add Watermark')).toBeDisabled()
  choose(pdf('plan.pdf'))
  const text = page.getByLabelText('Text', { exact: true }).last()
  await text.fill('Draft of May')
  draw(null)
  draw(<PdfToolPage name="watermark-pdf" />)
  await expect.element(text).toHaveValue('Draft of May')
  await expect.element(button('Remove plan.pdf')).toBeVisible()

  // It was meant for this document, and not for the next one.
  await button('Add Watermark').click()
  await button('Start over').click()
  choose(pdf('next.pdf'))
  await expect.element(text).toHaveValue('')
  draw(null)
  draw(<PdfToolPage name="watermark-pdf" />)
  await button('Remove next.pdf').click()
})

test('pages that waited in the builder come back when a tool has used it', async () => {
  const documentId = createVirtualDocumentAction()
  const ids = () => getDocumentPageIds(documentId)(getState())
  await addToVirtualDocument(documentId, [pdf('waiting.pdf')])
  const waiting = ids()
  const draw = mount(null)
  const show = (name: string) => draw(<PdfToolPage isModal name={name} onToolChange={show} />)
  show('flatten-pdf')
  await expect.element(button('Flatten')).toBeDisabled()
  choose(pdf('a.pdf'), pdf('b.pdf'))
  await userEvent.click(button('Flatten'))
  await userEvent.click(button('Merge PDFs'))
  await userEvent.click(button('Merge file'))
  await userEvent.click(button('Compress PDFs'))
  await expect.poll(ids).toEqual([])
  for (const _step of ['what was merged', 'adding it', 'what waited']) await applyPageHistory(documentId, 'undo')
  expect(ids()).toEqual(waiting)
})

test('pages stay until the user has got what was made of them, and are not in the next document', async () => {
  const documentId = createVirtualDocumentAction()
  const ids = () => getDocumentPageIds(documentId)(getState())
  await addToVirtualDocument(documentId, [pdf('letter.pdf')])
  const letter = ids()
  const draw = mount(null)
  const merge = async () => {
    draw(<PdfToolPage isModal name="merge-pdfs" />)
    await userEvent.click(button('Merge file'))
    await expect.element(button('Download PDF')).toBeVisible()
  }
  await merge()
  draw(null)
  expect(ids()).toEqual(letter)
  await merge()
  await userEvent.click(button('Download PDF'))
  await userEvent.click(button('Back to edit'))
  await merge()
  expect(ids()).toEqual(letter)
  // In another window
  await addToVirtualDocument(documentId, [pdf('next.pdf')])
  const next = ids().slice(letter.length)
  await userEvent.click(button('Download PDF'))
  draw(null)
  draw(<PdfToolPage isModal name="merge-pdfs" />)
  await expect.poll(ids).toEqual(next)
  // Over the builder's own page, which goes on with these
  pushLocation('/tools/merge')
  await merge()
  await userEvent.click(button('Download PDF'))
  expect(getVirtualDocument(getState())?.servedPageIds).toBeUndefined()
})

test('nothing says that all is done while the server still works on a file', async () => {
  mount(
    <ToolContext value={{ inputFiles: [] } as Partial<RunningTool> as RunningTool}>
      <RunButtons files={{ isProcessing: true, progress: 100, cancel: vi.fn() }} label="Convert" onRun={vi.fn()} />
    </ToolContext>,
  )
  await expect.element(page.getByRole('status')).toHaveTextContent('Working…')
  expect(page.getByRole('progressbar').element().getAttribute('aria-valuenow')).toBe(null)
})

test('a tool at work isn’t left without a question', async () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  const show = (isProcessing: boolean) => (
    <ToolContext value={{ inputFiles: [] } as Partial<RunningTool> as RunningTool}>
      <RunButtons files={{ isProcessing, progress: 5, cancel: vi.fn() }} label="Convert" onRun={vi.fn()} />
    </ToolContext>
  )
  const draw = mount(show(true))
  await expect.element(page.getByRole('status')).toBeVisible()
  pushLocation('/elsewhere')
  expect([getHistory().location.pathname, confirm.mock.calls.length]).toEqual(['/', 1])
  draw(show(false))
  await expect.element(button('Convert')).toBeVisible()
  pushLocation('/elsewhere')
  expect([getHistory().location.pathname, confirm.mock.calls.length]).toEqual(['/elsewhere', 1])
  confirm.mockRestore()
})
