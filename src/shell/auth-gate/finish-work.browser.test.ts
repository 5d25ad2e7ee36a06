import { expect, test, vi } from 'vitest'
import { setStoreAccessor, storeAccessor } from '@/core/store/access'
import { realInput } from '@/ui/kit/real-input'
import { finishWork } from './finish-work'

test('a press is waited for, and a tap doesn’t hold up whoever signs out by it', async () => {
  setStoreAccessor({ ...storeAccessor, persistor: null })
  const ended = vi.fn()
  const button = document.createElement('button')
  button.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 200px; height: 200px'
  button.onclick = () => void finishWork().then(ended)
  document.body.append(button)
  await realInput.tap([100, 100])
  await vi.waitFor(() => expect(ended).toHaveBeenCalledOnce())

  await realInput.mouse('down', [100, 100])
  const finished = finishWork().then(ended)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(ended).toHaveBeenCalledOnce()
  await realInput.mouse('up', [150, 150])
  await finished
})
