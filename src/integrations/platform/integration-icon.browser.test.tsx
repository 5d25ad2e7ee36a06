import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import { find, mount } from '@/ui/kit/mount'
import { ThemeStyleProvider } from '@/ui/style/themes'
import { IntegrationHostContext } from './host-context'
import { IntegrationIcon } from './integration-icon'

const reportErrorOnce = vi.hoisted(() => vi.fn())
vi.mock('@/core/diagnostics/crash-reporting', async (original) => ({ ...(await original<object>()), reportErrorOnce }))

test('a manifest’s icon is one of ours, the service’s logo, or a question mark', async () => {
  const manifests = [{ type: 'slack', logoPath: 'light.svg', logoDarkPath: 'dark.svg' }]
  const fetchIntegrationPlatform = vi.fn(async () => Response.json(manifests))
  mount(
    <QueryClientProvider client={new QueryClient()}>
      <IntegrationHostContext value={{ integrationApiOrigin: 'data:', fetchIntegrationPlatform }}>
        <ThemeStyleProvider mode="dark">
          <IntegrationIcon integrationType="slack" icon="Logo" />
          <IntegrationIcon integrationType="slack" icon="Outlined/Bin" />
          <IntegrationIcon integrationType="slack" icon="constructor" />
        </ThemeStyleProvider>
      </IntegrationHostContext>
    </QueryClientProvider>,
  )
  const logo = find<HTMLImageElement>('img')
  expect([logo.hasAttribute('src'), logo.className, logo.alt]).toEqual([false, 'invisible', 'slack logo'])
  await vi.waitFor(() => expect(logo.getAttribute('src')).toBe('data:/dark.svg'))
  expect([...document.querySelectorAll('svg')].map((icon) => icon.dataset.iconName)).toEqual(['trash', 'helpCircle'])
  expect(reportErrorOnce).toHaveBeenCalled()
})
