import { saveFiles } from '@/core/files/device-files'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { LogoCanvas } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { trackQuickTool } from '../../quick-tools'
import { fileTypeLabel } from '../result-panel/kind-icon'
import { useTool } from '../tool-page/tool-context'
import { openToolResults } from './open-results'
import { type SplitAction, SplitButton } from './split-button'

const picture = (icon: IconDefinition) => <QlIcon icon={icon} width={15} className="shrink-0" />
const MARK = <LogoCanvas width={15} className="shrink-0" />

/** What can be done with the results of the tool. Several are downloaded as one file of that name. */
function useResultActions(zipName: string) {
  const { name, outputFiles, isExternal, onTaken, onOpened } = useTool()
  const open =
    (action: string, options = {}) =>
    async () => {
      trackQuickTool(name, 'FollowupAction', { action })
      if (await openToolResults(outputFiles, { isExternal, ...options })) onOpened()
    }
  const [first] = outputFiles
  const isPdf = first?.file.type === PDF_MIME_TYPE
  const kind = outputFiles.length > 1 ? 'ZIP' : fileTypeLabel(isPdf ? 'pdf' : (first?.toExtension ?? 'pdf'))
  const download: SplitAction = {
    label: `Download ${kind}`,
    icon: picture(ICON_DEFINITIONS.download),
    run() {
      trackQuickTool(name, 'FollowupAction', { action: 'download', numberOfFiles: outputFiles.length })
      onTaken()
      return saveFiles(
        outputFiles.map(({ file }) => file),
        `${zipName}.zip`,
      ).catch((failure) => {
        onTaken(false)
        throw failure
      })
    },
  }
  const openHere: SplitAction = { label: 'Open in Quillory PDF', icon: MARK, run: open('open') }
  const upload: SplitAction = {
    label: 'Upload to Quillory PDF',
    icon: picture(ICON_DEFINITIONS.upload),
    run: open('upload', { shouldUpload: true }),
  }
  const share: SplitAction = {
    label: 'Share in Quillory PDF',
    icon: picture(ICON_DEFINITIONS.invite),
    run: open('share', { shouldShare: true }),
  }
  return { isPdf, download, openHere, upload, share }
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
