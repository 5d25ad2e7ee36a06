import { Toolbar } from 'radix-ui'
import { DEFAULT_QUICK_CHOICES, type ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { useStoreSelector } from '@/core/store/access'
import { isSameColor } from '@/core/values/colors'
import { SignaturePicture } from '@/signatures/bank/signature-picture'
import { useSignatures } from '@/signatures/bank/signatures-list'
import { getChosenSignature } from '@/sync/signatures'
import { cx } from '@/ui/style/class-names'
import { ColorButton, ColorRow } from '../style-presets/color-presets'
import { leaveFocusToPage } from '../tool-buttons/tool-button'

interface SignatureStripProps {
  readonly tool: ToolDefinition
  readonly hasColors: boolean
}

/** The newest signatures, and the colours to place them in. The others stand with all properties. */
export function SignatureStrip({ tool, hasColors }: SignatureStripProps) {
  const signatures = useSignatures()
  const { strokes = DEFAULT_QUICK_CHOICES.strokes, color } = tool
  const chosen = useStoreSelector(getChosenSignature(tool))
  if (signatures.length === 0) return null
  return (
    <>
      {hasColors && (
        <ColorRow>
          {strokes.map((stroke, index) => (
            <ColorButton
              key={stroke}
              index={index}
              color={stroke}
              isActive={isSameColor(stroke, color)}
              onClick={() => canvasToolUpdate(tool, { stroke, color: stroke })}
            />
          ))}
        </ColorRow>
      )}
      <fieldset aria-label="Signatures" className="flex gap-1.5 px-1">
        {signatures.slice(0, 3).map((signature) => (
          <Toolbar.Button
            key={signature.id}
            aria-label={signature.title || 'Signature'}
            aria-pressed={signature === chosen}
            className={cx(
              'flex h-6 w-13 shrink-0 cursor-pointer items-center justify-center rounded-sm bg-white pointer-coarse:h-8',
              signature === chosen ? 'outline-2 outline-offset-1 outline-ink-400' : 'ring-fore-400 hover:ring-2',
            )}
            onClickCapture={leaveFocusToPage}
            onClick={() => canvasToolUpdate(tool, { signatureId: signature.id })}
          >
            <SignaturePicture signature={signature} color={color} width={48} height={20} />
          </Toolbar.Button>
        ))}
      </fieldset>
    </>
  )
}
