/*
 * Mounts the stamp panel on a store with one own stamp, a copy of the first preset, and picks it
 * for deletion. Emptying the list in the store, without pressing Delete, must then end choosing
 * and enable the presets again.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { STAMP_PRESETS } from '@/annotations/stamp-presets'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { dispatch } from '@/core/store/access'
import '@/core/store/store'
import { mount } from '@/ui/kit/mount'
import { StampPropertyPanel } from './stamp-panel'

test('choosing stamps ends when the last own one is gone: the presets are offered again', async () => {
  const [preset] = Object.values(STAMP_PRESETS)
  dispatch('canvasStampsSet', preset ? [{ ...preset, id: 'own' }] : [])
  mount(<StampPropertyPanel tool={TOOL_CATALOGUE.stamp} />)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Select').click()
  // The copy has the same words as its preset, so `first()` takes the own one, which the panel
  // renders above the presets.
  await button('DRAFT ISSUE').first().click()
  await expect.element(button('Delete')).toBeVisible()
  await expect.element(button('APPROVED')).toBeDisabled()
  dispatch('canvasStampsSet', [])
  await expect.element(button('APPROVED')).toBeEnabled()
  await expect.element(button('Delete')).not.toBeInTheDocument()
})
