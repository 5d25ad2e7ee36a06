import { selectToolRecord } from '@/canvas/toolbox/current-tool'
import { removeFavoriteToolbarTool } from '@/canvas/toolbox/tool-changes'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { ToolDisc } from './tool-picker/tool-tile'

type Words = readonly [title: MessageKey, description: MessageKey]

const WORDS: Readonly<Record<string, Words>> = {
  note: ['upsell.feature.note.title', 'upsell.feature.note.description'],
  textCleaner: ['upsell.feature.textCleaner.title', 'upsell.feature.textCleaner.description'],
  imgFromCamera: ['upsell.feature.imgFromCamera.title', 'upsell.feature.imgFromCamera.description'],
  audio: ['upsell.feature.audio.title', 'upsell.feature.audio.description'],
  laserPointer: ['upsell.feature.laserPointer.title', 'upsell.feature.laserPointer.description'],
  redaction: ['upsell.feature.redaction.title', 'upsell.feature.redaction.description'],
}

interface ToolInformationProps {
  readonly toolId: string
  readonly toolbarId: string
}

/** What a tool does that other devices of the user have, and this one has not */
export function ToolInformation({ toolId, toolbarId }: ToolInformationProps) {
  const tool = useStoreSelector((state) => selectToolRecord(state, toolId))
  const words = tool && WORDS[tool.name]
  if (!words) return null
  function remove() {
    closeToolMenu()
    // A failure has been told.
    removeFavoriteToolbarTool({ toolbarId, toolId }).catch(() => undefined)
  }
  return (
    <div className="flex flex-col items-center gap-2 p-4 text-center">
      <ToolDisc tool={tool} />
      <h2 className="text-sm font-semibold">{translate(words[0])}</h2>
      <p className="text-xs text-fore-200">{translate(words[1])}</p>
      <p className="text-xs text-fore-200">Not available on this device</p>
      <Button danger outline shape="pill" size="sm" className="mt-2 gap-2 px-3" onClick={remove}>
        <QlIcon icon={ICON_DEFINITIONS.trash} width={12} />
        {translate('tools.favTooltip.remove.button')}
      </Button>
    </div>
  )
}
