import { expect, it, vi } from 'vitest'
import { setCloudDocuments, wholeDocuments } from '@/documents/operations/cloud-documents'
import { setDocument } from '@/documents/store/documents-slice'
import { find, mount } from '@/ui/kit/mount'
import { useWholeDocument } from './list-progress'

const Shown = () => <output>{useWholeDocument('plan') ? 'loading' : 'whole'}</output>
const shown = () => find('output').textContent

it('fetches the markups of a document unless all of them are here', async () => {
  const fetchWhole = vi.fn(async () => undefined)
  setCloudDocuments({ bringUpToDate: fetchWhole, migrate: fetchWhole, fetchWhole })
  setDocument({ id: 'plan', title: 'Plan', isCloud: true })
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
