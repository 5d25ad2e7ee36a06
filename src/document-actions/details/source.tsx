import type { DocumentRecord } from '@/documents/store/document-records'
import {
  type FileSourceInfo,
  getFileSourceInfo,
  PlatformName,
  type SourceLogo,
} from '@/integrations/cloud-drives/file-sources'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'

const CloudIcon: SourceLogo = ({ className, ...rest }) => (
  <QlIcon icon={ICON_DEFINITIONS.cloud} className={cx('text-cloud-100', className)} {...rest} />
)
const LocalIcon: SourceLogo = (props) => <QlIcon icon={ICON_DEFINITIONS.localFile} {...props} />

const CLOUD: FileSourceInfo = { name: 'Cloud', icon: CloudIcon }
const LOCAL: FileSourceInfo = { name: 'Local', icon: LocalIcon }

/** Where a document lives: in a drive, with us or on this device alone */
export function getDocumentSource(document: DocumentRecord | null | undefined): FileSourceInfo {
  if (!document) return {}
  if (document.fileSource) return getFileSourceInfo(document.fileSource)
  return document.isCloud ? CLOUD : LOCAL
}

interface SourceNameProps {
  readonly source: FileSourceInfo
  readonly short?: boolean
}

export function DocumentSourceName({ source, short = false }: SourceNameProps) {
  const { name, integrationPlatformType: type } = source
  if (type) return <PlatformName integrationType={type}>{name}</PlatformName>
  if (name === CLOUD.name) return translate(short ? 'dashboard.cloudDocument.short' : 'dashboard.cloudDocument')
  if (name === LOCAL.name) return translate(short ? 'dashboard.localDocument.short' : 'dashboard.localDocument')
  return name
}
