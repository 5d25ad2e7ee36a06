import { expect, it, vi } from 'vitest'
import { setCloudDocuments, wholeDocuments } from '@/documents/operations/cloud-documents'
import { addDocument } from '@/documents/store/documents-slice'
import { find, mount } from '@/ui/kit/mount'
import { useWholeDocument } from './list-progress'

const Shown = () => <output>{useWholeDocument('plan')}</output>
const shown = () => find('output').textContent

it('fetches the markups of a document unless all of them are here', async () => {
  const fetchWhole = vi.fn(async () => undefined)
  setCloudDocuments({ bringUpToDate: fetchWhole, migrate: fetchWhole, fetchWhole })
  addDocument({ id: 'plan', title: 'Plan', isCloud: true })
  const draw = mount(<Shown />)
  expect(shown()).toBe('loading')
  await expect.poll(shown).toBe('whole')
  expect(fetchWhole).toHaveBeenCalledOnce()

  wholeDocuments.add('plan')
  draw(null)
  draw(<Shown />)
  expect(shown()).toBe('whole')
  expect(fetchWhole).toHaveBeenCalledOnce()
})

it('says when the server can’t be reached, until it can', async () => {
  let isAway = true
  const fetchWhole = async () => {
    if (isAway) throw new Error('away')
  }
  setCloudDocuments({ bringUpToDate: fetchWhole, migrate: fetchWhole, fetchWhole })
  addDocument({ id: 'plan', title: 'Plan', isCloud: true })
  wholeDocuments.clear()
  mount(<Shown />)
  await expect.poll(shown).toBe('incomplete')
  isAway = false
  window.dispatchEvent(new Event('online'))
  await expect.poll(shown).toBe('whole')
})
