import type { ComponentProps } from 'react'
import { reportErrorOnce } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { ICON_DEFINITIONS, type IconDefinition, STATE_ICONS } from '@/ui/icons/icon-definitions'
import { QlIcon, type QlIconProps } from '@/ui/icons/ql-icon'
import { useThemeClass } from '@/ui/kit/theme-class'
import { cx } from '@/ui/style/class-names'
import { integrationOrigin } from './manifests'
import { useIntegrationManifest } from './queries'

/** The names that manifests give to icons. */
const INTEGRATION_ICON_MAP: Readonly<Record<string, IconDefinition | undefined>> = {
  'Outlined/Upload': ICON_DEFINITIONS.upload,
  'Outlined/Download': ICON_DEFINITIONS.download,
  'Outlined/Refresh': ICON_DEFINITIONS.refresh,
  'Outlined/Check': ICON_DEFINITIONS.check,
  'Outlined/Cross': ICON_DEFINITIONS.cross,
  'Outlined/Plus': ICON_DEFINITIONS.plus,
  'Outlined/Minus': ICON_DEFINITIONS.minus,
  'Outlined/Link': STATE_ICONS.link,
  'Outlined/Unlink': STATE_ICONS.unlink,
  'Outlined/OpenInNew': ICON_DEFINITIONS.openExternal,
  'Outlined/Question': ICON_DEFINITIONS.help,
  'Outlined/Info': ICON_DEFINITIONS.infoAlt,
  'Outlined/Warning': ICON_DEFINITIONS.warning,
  'Outlined/Bin': ICON_DEFINITIONS.trash,
}

interface LogoProps extends ComponentProps<'img'> {
  integrationType: string
}

/** The service's own logo. It keeps its place until the platform has said where it is. */
export function IntegrationLogoIcon({ integrationType, alt, className, ...rest }: LogoProps) {
  const manifest = useIntegrationManifest(integrationType)
  const isLight = useThemeClass() === 'light'
  const path = isLight ? manifest?.logoPath : manifest?.logoDarkPath
  return (
    <img
      src={path && `${integrationOrigin()}/${path}`}
      alt={alt ?? `${integrationType} logo`}
      className={cx(!manifest && 'invisible', className)}
      {...rest}
    />
  )
}

interface NameProps {
  readonly integrationType: string
  /** Until the platform has said its name */
  readonly children: string | undefined
}

export const IntegrationName = ({ integrationType, children }: NameProps) =>
  useIntegrationManifest(integrationType)?.name ?? children

interface IntegrationIconProps extends Omit<QlIconProps, 'icon'> {
  integrationType: string
  /** A name out of the manifest. */
  icon: string
}

/** The icon of an action that a manifest describes. */
export function IntegrationIcon({ integrationType, icon, ...rest }: IntegrationIconProps) {
  if (icon === 'Logo')
    return <IntegrationLogoIcon integrationType={integrationType} {...(rest as ComponentProps<'img'>)} />
  const definition = Object.hasOwn(INTEGRATION_ICON_MAP, icon) ? INTEGRATION_ICON_MAP[icon] : undefined
  if (!definition) {
    const message = `IntegrationIcon: No corresponding icon for "${icon}"`
    reportErrorOnce(message, new UnexpectedError(message))
  }
  return <QlIcon icon={definition ?? ICON_DEFINITIONS.helpCircle} {...rest} />
}
