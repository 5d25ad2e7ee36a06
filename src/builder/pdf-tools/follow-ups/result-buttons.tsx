import type { ReactNode } from 'react'
import { downloadBlob, downloadZip } from '@/core/files/downloads'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { LogoCanvas } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { trackQuickTool } from '../../quick-tools'
import { fileTypeLabel } from '../result-panel/kind-icon'
import { useTool } from '../tool-page/tool-context'
import { openToolResults } from './open-results'

interface Action {
  readonly label: string
  readonly icon: ReactNode
  readonly run: () => unknown
}

const picture = (icon: IconDefinition) => <QlIcon icon={icon} width={15} className="shrink-0" />
const MARK = <LogoCanvas width={15} className="shrink-0" />

/** What can be done with the results of the tool. Several are downloaded as one file of that name. */
function useResultActions(zipName: string) {
  const { name, outputFiles, isExternal, onOpened } = useTool()
  const open =
    (action: string, options = {}) =>
    async () => {
      trackQuickTool(name, 'FollowupAction', { action })
      if (await openToolResults(outputFiles, { isExternal, ...options })) onOpened()
    }
  const [first] = outputFiles
  const isPdf = first?.file.type === PDF_MIME_TYPE
  const kind = outputFiles.length > 1 ? 'ZIP' : fileTypeLabel(isPdf ? 'pdf' : (first?.toExtension ?? 'pdf'))
  const download: Action = {
    label: `Download ${kind}`,
    icon: picture(ICON_DEFINITIONS.download),
    run() {
      trackQuickTool(name, 'FollowupAction', { action: 'download', numberOfFiles: outputFiles.length })
      if (outputFiles.length === 1) return downloadBlob(first?.file, first?.file.name)
      return downloadZip(
        outputFiles.map(({ file }) => file),
        `${zipName}.zip`,
      )
    },
  }
  const openHere: Action = { label: 'Open in Quillory PDF', icon: MARK, run: open('open') }
  const upload: Action = {
    label: 'Upload to Quillory PDF',
    icon: picture(ICON_DEFINITIONS.upload),
    run: open('upload', { shouldUpload: true }),
  }
  const share: Action = {
    label: 'Share in Quillory PDF',
    icon: picture(ICON_DEFINITIONS.invite),
    run: open('share', { shouldShare: true }),
  }
  return { isPdf, download, openHere, upload, share }
}

interface SplitButtonProps {
  readonly main: Action
  /** In the menu beside it */
  readonly others: readonly Action[]
}

const FACE = 'min-h-9 gap-2 py-1.5 text-sm pointer-coarse:min-h-11'

function SplitButton({ main, others }: SplitButtonProps) {
  return (
    <div className="flex items-stretch">
      <Button
        {...{
          cta: true,
          color: 'primary',
          variant: 'plain',
          size: null,
          className: cx(FACE, others.length > 0 ? 'rounded-l-full pr-3 pl-4' : 'rounded-full px-4'),
        }}
        onClick={main.run}
      >
        {main.icon}
        {main.label}
      </Button>
      {others.length > 0 && (
        <DropdownMenu.Root>
          <DropdownMenu.Button
            {...{ cta: true, color: 'primary', variant: 'plain', size: null }}
            aria-label="More ways to go on"
            className={`${FACE} rounded-r-full border-l-white/30 pr-3.5 pl-3`}
          >
            <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={9} />
          </DropdownMenu.Button>
          <DropdownMenu.Content>
            {others.map(({ label, icon, run }) => (
              <DropdownMenu.Item key={label} onSelect={run} className="min-h-8 pointer-coarse:min-h-11">
                {icon}
                {label}
              </DropdownMenu.Item>
            ))}
          </DropdownMenu.Content>
        </DropdownMenu.Root>
      )}
    </div>
  )
}

/** Downloads; PDFs can be opened and uploaded, too. */
export function ResultButton({ zipName }: { readonly zipName: string }) {
  const { isPdf, download, openHere, upload } = useResultActions(zipName)
  return <SplitButton main={download} others={isPdf ? [openHere, upload] : []} />
}

/** For a document that is only looked at */
export function OpenResultButton() {
  const { openHere, upload, share } = useResultActions('')
  return <SplitButton main={openHere} others={[upload, share]} />
}
