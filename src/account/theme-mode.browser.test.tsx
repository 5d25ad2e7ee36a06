import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '@/ui/kit/mount'
import { setHostTheme, useThemeMode } from './theme-mode'

const Mode = () => <p>{useThemeMode()}</p>

test('the page takes the colours of its window, however late that names them', async () => {
  mount(<Mode />)
  await expect.element(page.getByText('light')).toBeVisible()
  setHostTheme('dark')
  await expect.element(page.getByText('dark')).toBeVisible()
})
