import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { answerRequests } from '@/services/fake-server'
import { mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { HelpRoot } from '../help-root'
import { HelpItems } from '../menu/help-items'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

test('from a phone, one form sends suggestions and problems, with the device', async () => {
  const info = { model: 'P3', osVersion: '15', memUsed: 50 * 1048576 }
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, Plugins: { Device: { getInfo: async () => info } } })
  const sent = vi.fn((_request: string, _body: unknown) => null)
  answerRequests(sent)
  mount(
    <>
      <HelpItems />
      <HelpRoot />
      <Messages />
    </>,
  )
  expect(page.getByText('Report an issue').query()).toBeNull()
  await page.getByRole('button', { name: 'Send feedback' }).click()
  const send = page.getByRole('button', { name: 'Send', exact: true })
  await page.getByRole('textbox', { name: /explain your suggestion/ }).fill('The pen is late')
  await send.click()
  await expect.element(page.getByText('Please tick this first')).toBeVisible()
  expect(sent).not.toHaveBeenCalled()

  await page.getByRole('textbox', { name: /rough steps/ }).fill('Draw')
  await page.getByRole('checkbox').click()
  await send.click()
  await expect.element(page.getByText(/sent straight to our product team/)).toBeVisible()
  const details = { where: 'Feature/Suggestion', repro: 'Draw', device: 'P3 (15) [50MB]' }
  expect(sent.mock.lastCall?.[1]).toMatchObject({ text: 'The pen is late', details })
})
