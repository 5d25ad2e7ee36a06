import type { TextMarkupType } from '@/annotations/kinds'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import type { PagePoint } from '@/core/geometry/points'
import { dispatch, getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { getTextSelect, setTextSelect, type TextSelection, whyUnseen } from '@/documents/store/viewer-state'
import type { Command } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { getCachedPageText } from '../../pages/rasters/page-text'
import { markupTextAtPoint, selectAllPageText, selectPageText } from '../page-text'
import { wordAtPoint } from '../text-geometry'
import { ToolIcon } from '../tool-icons'
import type { PageOfFile } from './page-menu-commands'

export interface TextTarget {
  readonly pageKey: PageKey
  readonly pagePoint: PagePoint
  readonly canMarkup: boolean
}

const marking = (toolId: TextMarkupType): Command<TextTarget> => ({
  id: `mark text ${toolId}`,
  label: `!${TOOL_CATALOGUE[toolId].visibleName}`,
  icon: () => <ToolIcon toolId={toolId} disabled width={16} />,
  whyNot(state, { pageKey, canMarkup }) {
    if (!canMarkup) return 'canvas.readOnly'
    return whyUnseen(pageKey)(state)
  },
  run: ({ pageKey, pagePoint }) => dispatch(markupTextAtPoint(pageKey, toolId, pagePoint)),
})

/** For the words that are selected, or the one under the pointer */
export const TEXT_MARKUPS = [
  marking('textUnderline'),
  marking('textSquiggly'),
  marking('textStrike'),
  marking('textHighlight'),
]

export const SELECT_ALL_TEXT: Command<PageOfFile> = {
  id: 'select all text',
  label: 'contextMenu.annotations.selectAllText',
  icon: ICON_DEFINITIONS.textSelect,
  run: ({ pageKey, pdfDocument }) => dispatch(selectAllPageText(pageKey, pdfDocument)),
}

/** Shows which word is meant, unless words of the page are selected. Returns what ends it: the word goes with the menu. */
export function selectWordAt(pageKey: PageKey, point: PagePoint): () => void {
  let isWanted = true
  let shown: TextSelection | null = null
  const select = async () => {
    const text = await getCachedPageText(pageKey.pageId)
    const word = text && wordAtPoint(text, point)
    if (!isWanted || !word) return
    selectPageText(pageKey, word)
    shown = getTextSelect(getState())
  }
  if (!getTextSelect(getState())?.[pageKey.pageId]) void select()
  return () => {
    isWanted = false
    if (shown && shown === getTextSelect(getState())) setTextSelect(null)
  }
}
