import { type ComponentProps, type ComponentType, Suspense, type SVGProps } from 'react'
import { lazyPart } from '@/core/async/load-part'
import type { FileSource } from '@/documents/store/document-records'
import { OneDriveIcon } from '@/ui/icons/one-drive-icon'
import type { IntegrationLogoIcon, IntegrationName } from '../platform/integration-icon'

type LogoProps = Pick<SVGProps<SVGSVGElement>, 'width' | 'className'>
export type SourceLogo = ComponentType<LogoProps>

type Shapes = readonly (readonly [path: string, fill: string])[]

const drawing =
  (viewBox: string, shapes: Shapes): SourceLogo =>
  ({ width = 16, className }) => (
    <svg width={width} viewBox={viewBox} className={className} aria-hidden>
      {shapes.map(([path, fill]) => (
        <path key={path} d={path} fill={fill} />
      ))}
    </svg>
  )

const GoogleDriveLogo = drawing('0 0 24 24', [
  ['M8.2 2.5h7.6L23.6 16H16z', '#ffc107'],
  ['M.4 16 8.2 2.5 12 9.1 4.2 22.5z', '#1fa463'],
  ['M8 16h15.6l-3.8 6.5H4.2z', '#4688f4'],
])
const SharePointLogo = drawing('0 0 16 16', [
  ['M7 .8a4.2 4.2 0 1 0 0 8.4a4.2 4.2 0 1 0 0-8.4', '#036c70'],
  ['M11.2 4.7a3.9 3.9 0 1 0 0 7.8a3.9 3.9 0 1 0 0-7.8', '#1a9ba1'],
  ['M7.6 9.2a3 3 0 1 0 0 6a3 3 0 1 0 0-6', '#37c6d0'],
])
const DropboxLogo = drawing('0 0 24 24', [
  ['M6 1.8 0 5.6l6 3.9 6-3.9zM18 1.8l-6 3.8 6 3.9 6-3.9zM0 13.3l6 3.8 6-3.8-6-3.8z', '#0061ff'],
  ['M18 9.5l-6 3.8 6 3.8 6-3.8zM6 18.4l6 3.8 6-3.8-6-3.9z', '#0061ff'],
])

const stroke = (fill: string, ...paths: string[]) => paths.map((path) => [path, fill] as const)
const SlackLogo = drawing('0 0 24 24', [
  ...stroke(
    '#36c5f0',
    'M9 1a2.2 2.2 0 0 0 0 4.4h2.2V3.2A2.2 2.2 0 0 0 9 1z',
    'M3.2 6.8H9a2.2 2.2 0 0 1 0 4.4H3.2a2.2 2.2 0 0 1 0-4.4z',
  ),
  ...stroke(
    '#2eb67d',
    'M23 9a2.2 2.2 0 0 0-4.4 0v2.2h2.2A2.2 2.2 0 0 0 23 9z',
    'M17.2 3.2V9a2.2 2.2 0 0 1-4.4 0V3.2a2.2 2.2 0 0 1 4.4 0z',
  ),
  ...stroke(
    '#ecb22e',
    'M15 23a2.2 2.2 0 0 0 0-4.4h-2.2v2.2A2.2 2.2 0 0 0 15 23z',
    'M20.8 17.2H15a2.2 2.2 0 0 1 0-4.4h5.8a2.2 2.2 0 0 1 0 4.4z',
  ),
  ...stroke(
    '#e01e5a',
    'M1 15a2.2 2.2 0 0 0 4.4 0v-2.2H3.2A2.2 2.2 0 0 0 1 15z',
    'M6.8 20.8V15a2.2 2.2 0 0 1 4.4 0v5.8a2.2 2.2 0 0 1-4.4 0z',
  ),
])

interface SourceKind {
  readonly name: string
  readonly icon?: SourceLogo
}

/** Where files come from, by the name that a document keeps of it */
const SOURCE_KINDS: Readonly<Record<string, SourceKind | undefined>> = {
  googledrive: { name: 'Google Drive', icon: GoogleDriveLogo },
  onedrive: { name: 'OneDrive', icon: OneDriveIcon },
  sharepoint: { name: 'SharePoint', icon: SharePointLogo },
  dropbox: { name: 'Dropbox', icon: DropboxLogo },
  slack: { name: 'Slack', icon: SlackLogo },
  box: { name: 'Box' },
}

export interface FileSourceInfo extends Partial<SourceKind> {
  readonly sourceName?: string
  readonly integrationPlatformType?: string
}

/** Few have documents of such services; what asks them is fetched for those. */
const PlatformLogo = lazyPart<ComponentProps<typeof IntegrationLogoIcon>>(
  async () => (await import('../platform/integration-icon')).IntegrationLogoIcon,
)

const LazyName = lazyPart<ComponentProps<typeof IntegrationName>>(
  async () => (await import('../platform/integration-icon')).IntegrationName,
)

/** As its service calls itself */
export const PlatformName = (props: ComponentProps<typeof IntegrationName>) => (
  <Suspense fallback={props.children}>
    <LazyName {...props} />
  </Suspense>
)

const drawPlatformLogo =
  (type: string): SourceLogo =>
  (props) => (
    <Suspense>
      <PlatformLogo integrationType={type} {...props} />
    </Suspense>
  )

/** One component for each type: another one would load the picture again. */
const platformLogos = new Map<string, SourceLogo>()

function platformLogo(type: string): SourceLogo {
  const known = platformLogos.get(type)
  if (known) return known
  const Logo = drawPlatformLogo(type)
  platformLogos.set(type, Logo)
  return Logo
}

/** Empty for a source that nobody knows */
export function getFileSourceInfo(fileSource: FileSource | null | undefined): FileSourceInfo {
  const { name: sourceName, integrationPlatformType: type } = fileSource ?? {}
  if (!sourceName) return {}
  if (type) return { sourceName, name: sourceName, icon: platformLogo(type), integrationPlatformType: type }
  return { sourceName, ...SOURCE_KINDS[sourceName.toLowerCase()] }
}
