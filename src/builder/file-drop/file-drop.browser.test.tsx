import { expect, test, vi } from 'vitest'
import { useOwnFileDrop } from '@/ui/app-dialogs'
import { find, mount } from '@/ui/kit/mount'
import { FileDrop } from './file-drop'
import { WindowDrop } from './window-drop'

const openFile = vi.hoisted(() => vi.fn())
vi.mock(import('@/document-actions/open-file'), () => ({ openFile }) as never)

const tool = { accept: ['pdf'], multiple: true }

function drop(selector: string): void {
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File(['%PDF'], 'a.pdf', { type: 'application/pdf' }))
  for (const type of ['dragover', 'drop']) {
    find(selector).dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }))
  }
}

const waitingFor = (name: string, onFiles: () => void) => (
  <FileDrop key={name} tool={tool} onFiles={onFiles}>
    {name}
  </FileDrop>
)

function Asking() {
  useOwnFileDrop(true)
  return null
}

test('files go to the uppermost screen or dialog that waits for them, wherever they fall; else they open', () => {
  const [screen, dialog] = [vi.fn(), vi.fn()]
  const counts = () => [openFile, screen, dialog].map(({ mock }) => mock.calls.length)
  const draw = (content?: React.ReactNode) => (
    <WindowDrop>
      <header />
      {content}
    </WindowDrop>
  )
  const redraw = mount(draw())
  drop('header')
  expect(counts()).toEqual([1, 0, 0])
  const below = waitingFor('screen', screen)
  redraw(draw([below]))
  drop('header')
  expect(counts()).toEqual([1, 1, 0])
  redraw(draw([below, waitingFor('dialog', dialog)]))
  drop('header')
  expect(counts()).toEqual([1, 1, 1])
  redraw(draw([below, <Asking key="asking" />]))
  drop('header')
  expect(counts()).toEqual([1, 1, 1])
})
