import { DocumentBuilderPage } from '@/builder/document-builder/route-host'
import { QUICK_TOOL_ROUTE_ALIASES } from '@/builder/quick-tools'
import { rootRoute } from '@/core/navigation/routes'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { RouterLink } from '@/ui/kit/link'
import type { ScreenProps } from './screen-table'

const BackToDashboard = () => (
  <RouterLink
    to={rootRoute()}
    aria-label="Back to dashboard"
    title="Back to dashboard"
    className="grid size-control shrink-0 place-items-center rounded-md text-fore-200 hover:bg-back-200"
  >
    <QlIcon icon={ICON_DEFINITIONS.arrowLeft} width={14} />
  </RouterLink>
)

/** A tool that works on pages: "/tools/merge". The header, which leads back, needs a wide screen. */
export function ToolPage({ params: { name = '' } }: ScreenProps) {
  const hasHeader = useBreakpoint('lg')
  return (
    <DocumentBuilderPage
      mode={QUICK_TOOL_ROUTE_ALIASES[name] ?? 'merge'}
      headLeft={!hasHeader && <BackToDashboard />}
    />
  )
}
