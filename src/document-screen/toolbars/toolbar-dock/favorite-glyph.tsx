import type { CatalogueToolId, ToolDefinition } from '@/annotations/tool-catalogue'
import { TOOL_ICON_SIZE, ToolIcon } from '@/canvas/interaction/tool-icons'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { roundTo } from '@/core/values/numbers'
import { getSignatureNumber } from '@/signatures/bank/signatures-list'

/** Their width says little about what they draw. */
const WITHOUT_THICKNESS: ReadonlySet<CatalogueToolId> = new Set<CatalogueToolId>([
  'image',
  'stamp',
  'eraser',
  'markupLibrary',
  'calibration',
  'textStrike',
  'textSquiggly',
  'textUnderline',
  'textHighlight',
  'bookmark',
  'eraserSelect',
  'lassoSelect',
  'audio',
  'redaction',
  'snapshot',
])

/** What tells it from its like: which signature it places, or its width, ".5" for half a point */
function badgeOf({ name, signatureId, strokeWidth, isForAnnotation }: ToolDefinition, state: RootState): string {
  if (name === 'signature') return String(getSignatureNumber(signatureId)(state))
  if (!strokeWidth || !isForAnnotation || WITHOUT_THICKNESS.has(name)) return ''
  return String(roundTo(strokeWidth)).replace(/^0/, '')
}

/** A fill that is hardly seen on paper is still to be told from none. */
const PALEST = 0.25

interface FavoriteGlyphProps {
  readonly tool: ToolDefinition
  readonly size?: number
}

/** Tells apart two pens of one colour, and two signatures. */
export const FavoriteGlyph = ({ tool, size = TOOL_ICON_SIZE }: FavoriteGlyphProps) => (
  <>
    <ToolIcon tool={tool} size={size} fillOpacity={Math.max(tool.fillOpacity ?? 1, PALEST)} />
    <span className="absolute top-0.5 right-0.5 text-[8px] leading-[10px] font-bold text-fore-200">
      {useStoreSelector((state) => badgeOf(tool, state))}
    </span>
  </>
)
