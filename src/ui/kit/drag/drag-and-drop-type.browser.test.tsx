import { expect, test, vi } from 'vitest'
import { find, mount } from '../mount'
import { createDragAndDropType } from './drag-and-drop-type'

const [documents, useDocumentTarget] = createDragAndDropType<string[]>('document-ids')
const [folders] = createDragAndDropType<string>('folder')

type Drop = NonNullable<Parameters<typeof useDocumentTarget>[0]>['onDrop']

function Target({ onDrop }: { onDrop?: Drop }) {
  const [state, handlers] = useDocumentTarget({ onDrop })
  return (
    <p id="target" {...handlers}>
      {state}
    </p>
  )
}

function start(source: string): DataTransfer {
  const dataTransfer = new DataTransfer()
  find(source).dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }))
  return dataTransfer
}

function fire(type: string, dataTransfer: DataTransfer, effectAllowed = 'move') {
  // Outside a real drag the browser keeps the effect at "none".
  Object.defineProperty(dataTransfer, 'effectAllowed', { value: effectAllowed, configurable: true })
  return !find('#target').dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }))
}

test('a target takes its own kind, waits for the drop and leaves everything else alone', async () => {
  let finish: (error?: Error) => void = () => {}
  const onDrop = vi.fn(
    () => new Promise<void>((resolve, reject) => (finish = (error) => (error ? reject(error) : resolve()))),
  )
  const state = (text: string) => vi.waitFor(() => expect(find('#target').textContent).toBe(text))
  mount(
    <>
      <i id="documents" {...documents({ getData: () => ['a', 'b'] })} />
      <i id="folder" {...folders({ getData: () => 'f' })} />
      <Target onDrop={onDrop} />
    </>,
  )
  const data = start('#documents')
  expect([fire('dragover', start('#folder')), fire('dragover', data, 'copy')]).toEqual([false, false])
  await state('idle')
  expect(fire('dragover', data)).toBe(true)
  await state('hovered')
  fire('drop', data)
  await state('loading')
  expect(onDrop).toHaveBeenCalledExactlyOnceWith(expect.anything(), ['a', 'b'])
  finish()
  await state('idle')
})
