import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useDragLeave } from './dragging'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' })

const onLeave = vi.fn()
function Listener() {
  useDragLeave(onLeave)
  return [<p key="p" />, <b key="b" />]
}

test('in Safari, too, what goes from one part of the window to another has not left it', () => {
  act(() => createRoot(document.body.appendChild(document.createElement('div'))).render(<Listener />))
  const tell = (type: string, name: string) =>
    document.querySelector(name)?.dispatchEvent(new DragEvent(type, { bubbles: true }))

  tell('dragenter', 'p')
  tell('dragenter', 'b')
  tell('dragleave', 'p')
  expect(onLeave).not.toHaveBeenCalled()
  tell('dragleave', 'b')
  expect(onLeave).toHaveBeenCalledOnce()
})
