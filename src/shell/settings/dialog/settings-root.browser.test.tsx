import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { openSettings } from '@/account/open-settings'
import { getUserSetting } from '@/account/settings'
import { getHistory, HistoryRouter, replaceLocation } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { mount } from '@/ui/kit/mount'
import { SettingsRoot } from './settings-root'

const address = () => getHistory().location.pathname + getHistory().location.search
const title = (name: string) => page.getByRole('heading', { name, exact: true })

test('an address opens the settings, and no longer asks for them once they are closed', async () => {
  await page.viewport(1200, 800)
  replaceLocation('/settings')
  mount(
    <HistoryRouter>
      <SettingsRoot />
    </HistoryRouter>,
  )
  await expect.element(title('View and layout')).toBeVisible()
  await page.getByText('Dark mode').click()
  const theme = getUserSetting('themeMode')(getState())
  expect(theme).toMatch(/dark|light/)
  await page.getByText('Dark mode').click()
  expect(getUserSetting('themeMode')(getState())).not.toBe(theme)
  await page.getByRole('button', { name: 'Close' }).first().click()
  await expect.poll(address).toBe('/')

  replaceLocation('/documents/1?kept=1')
  openSettings('appSettings')
  await expect.element(title('View and layout')).toBeVisible()
  expect(address()).toBe('/documents/1?kept=1&settingsTab=appSettings')
  await page.getByRole('button', { name: 'Close' }).first().click()
  await expect.poll(address).toBe('/documents/1?kept=1')
  await expect.element(title('View and layout')).not.toBeInTheDocument()
})

test('nothing is asked for in the settings of an account that somebody is just leaving', async () => {
  replaceLocation('/')
  mount(
    <HistoryRouter>
      <SettingsRoot />
    </HistoryRouter>,
  )
  openSettings('appSettings')
  await expect.element(title('View and layout')).toBeVisible()
  replaceLocation('/signin/out')
  await expect.poll(() => getState().ui.settingsModalOpen).toBe(false)
  expect(title('View and layout').query()).toBeNull()
})

test('whoever would lose what they have typed can stay', async () => {
  await page.viewport(1200, 800)
  replaceLocation('/documents/1')
  mount(
    <HistoryRouter>
      <SettingsRoot />
    </HistoryRouter>,
  )
  openSettings('appSettings')
  await expect.element(title('View and layout')).toBeVisible()
  const refuse = vi.fn(() => false)
  const agree = getHistory().guard(refuse)
  await page.getByRole('button', { name: 'Close' }).first().click()
  await expect.poll(() => refuse.mock.calls.length).toBe(1)
  expect(getState().ui.settingsModalOpen).toBe(true)
  agree()
  await page.getByRole('button', { name: 'Close' }).first().click()
  await expect.element(title('View and layout')).not.toBeInTheDocument()
})
