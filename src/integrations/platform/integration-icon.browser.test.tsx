import { expect, test, vi } from 'vitest'
import { queryClient } from '@/core/async/query-client'
import { find, mount } from '@/ui/kit/mount'
import { ThemeStyleProvider } from '@/ui/style/themes'
import { IntegrationIcon } from './integration-icon'
import { MANIFESTS_KEY } from './queries'

const reportErrorOnce = vi.hoisted(() => vi.fn())
vi.mock('@/core/diagnostics/crash-reporting', async (original) => ({ ...(await original<object>()), reportErrorOnce }))

test('a manifest’s icon is one of ours, the service’s logo, or a question mark', async () => {
  queryClient.setQueryData([...MANIFESTS_KEY], [{ type: 'slack', logoPath: 'light.svg', logoDarkPath: 'dark.svg' }])
  mount(
    <ThemeStyleProvider mode="dark">
      <IntegrationIcon integrationType="slack" icon="Logo" />
      <IntegrationIcon integrationType="slack" icon="Outlined/Bin" />
      <IntegrationIcon integrationType="slack" icon="constructor" />
    </ThemeStyleProvider>,
  )
  const logo = find<HTMLImageElement>('img')
  expect([logo.getAttribute('src'), logo.alt]).toEqual(['/dark.svg', 'slack logo'])
  expect([...document.querySelectorAll('svg')].map((icon) => icon.dataset.iconName)).toEqual(['trash', 'helpCircle'])
  expect(reportErrorOnce).toHaveBeenCalled()
})
