/*
 * Lets a user draw a signature on a pad or type one in a handwriting font, and saves either as the
 * same kind of record. `InkSignature` holds what both ways share or need: colour, pen width,
 * drawing, text and font. Strokes come back from the pad through `setDrawing`, while letters pass
 * through `useTypedOutline` for the preview. On submit the form hands its title to `save`, which
 * makes one outline, stores it, gives the colour back to the tool and then calls `onDone`.
 */
import { useState } from 'react'
import { getUserFullName } from '@/account/profile'
import { trackEvent } from '@/account/usage-events'
import { PALETTES, quickColors } from '@/annotations/palettes'
import { useWindowHeight, useWindowWidth } from '@/core/platform/screen-breakpoints'
import { getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { isVisibleColor } from '@/core/values/colors'
import { type Signature, saveSignatureAction } from '@/sync/signatures'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Swatches } from '@/ui/kit/swatches'
import { messageCritical, messageSuccess } from '@/ui/toasts/toasts-slice'
import { type SignatureFontId, typedSignature } from '../pad/signature-fonts'
import { NO_DRAWING, SignaturePad } from '../pad/signature-pad'
import { signatureRecord } from '../pad/signature-record'
import { ClearButton, FIRST_STROKE, SignatureStrokePicker } from './pad-controls'
import { FontSignature, TypedPreview, useTypedOutline } from './typed-signature'

const COLORS = quickColors(PALETTES.signature)
const PAD_HEIGHT = 205
const WIDEST_PAD = 375
const MARGINS = 86
/** Pixels; a phone is turned for more room to sign, and has less of it from top to bottom. */
const LOW_WINDOW = 500
const AROUND_LOW_PAD = 230
const LOWEST_PAD = 90

interface SignatureFormProps {
  readonly disabled: boolean
  readonly onSubmit: (title: string) => Promise<unknown>
}

function SignatureForm({ disabled, onSubmit }: SignatureFormProps) {
  const form = useAppForm({
    defaultValues: { title: '' },
    // The check repeats that of the button, so a submit that reaches the form another way saves no
    // empty signature. A blank title goes on as an empty string. `save` catches its own failures,
    // so this promise resolves after a failed save too.
    onSubmit: async ({ value }) => void (disabled || (await onSubmit(value.title.trim()))),
  })
  return (
    <form.AppForm>
      <FormRoot className="flex items-end gap-2" onSubmit={() => form.handleSubmit()}>
        <form.AppField name="title">
          {(field) => (
            <div className="min-w-0 flex-1">
              <field.LabelInputField aria-label="Signature title" placeholder="Signature title" size="sm" />
            </div>
          )}
        </form.AppField>
        <form.Submit {...MAIN_BUTTON} allowNoChange disabled={disabled}>
          <QlIcon icon={ICON_DEFINITIONS.signature} width={14} />
          Save signature
        </form.Submit>
      </FormRoot>
    </form.AppForm>
  )
}

/** Whoever has given no name yet sees how it looks. */
const nameOf = (): string => {
  // One of the two names is enough. `useState` gets this function itself and calls it for the
  // first render, so a profile that changes later doesn't overwrite what was typed.
  const user = getCurrentUser(getState())
  return user.firstName || user.lastName ? getUserFullName(user) : 'Jane Doe'
}

interface InkSignatureProps {
  /** Of the signature tool */
  readonly color: string | undefined
  readonly setColor: (color: string) => void
  readonly onDone: (signature: Signature) => void
}

/** Makes a signature, by hand or in letters, and saves it for its user. */
export function InkSignature({ color, setColor, onDone }: InkSignatureProps) {
  const [isText, setIsText] = useState(false)
  // The tool's colour counts for the first render only. One that can't be seen gives way to the
  // first swatch, and to black if there are no swatches.
  const [selectedColor, setSelectedColor] = useState(isVisibleColor(color) ? color : (COLORS[0] ?? 'black'))
  const [stroke, setStroke] = useState(FIRST_STROKE)
  const [drawing, setDrawing] = useState(NO_DRAWING)
  const [text, setText] = useState(nameOf)
  const [font, setFont] = useState<SignatureFontId>('1')
  // Runs while drawing as well, since a hook can't depend on the mode; the preview may thus be
  // ready when the user changes to typing.
  const typed = useTypedOutline(text, font)
  // A window 390 wide gives a pad of 304; from 461 on it stays at 375.
  const width = Math.min(WIDEST_PAD, useWindowWidth() - MARGINS)
  const windowHeight = useWindowHeight()
  const isLow = windowHeight < LOW_WINDOW
  // A window 390 high leaves 160 for the pad. At 300 the 70 left over is raised to 90, and at 450
  // the 220 is cut to 205, the height in windows that aren't low.
  const height = isLow ? Math.min(PAD_HEIGHT, Math.max(LOWEST_PAD, windowHeight - AROUND_LOW_PAD)) : PAD_HEIGHT

  async function save(title: string): Promise<void> {
    try {
      // The outline in view may be that of the text before.
      const outline = isText ? await typedSignature(text, font) : drawing.strokes.flat()
      // All strokes were joined into one path above, so a signature of several strokes is stored
      // as a single annotation.
      const signature = await saveSignatureAction({ title, annotation: signatureRecord(outline, selectedColor) })
      messageSuccess('Signature added')
      trackEvent('QuilloryPDF.SignatureBank.Added', { type: isText ? 'text' : 'freehand' })
      // Comes before `onDone`, which may place the signature and close the dialog. The tool is
      // left alone if its colour is the one selected.
      if (selectedColor !== color) setColor(selectedColor)
      onDone(signature)
    } catch (failure) {
      // The dialog stays open with drawing and text as they were, so the user can submit again.
      messageCritical('saving signature', failure)
    }
  }

  const look = { color: selectedColor, width, height }
  return (
    <div className="flex flex-col gap-4" style={{ width }}>
      <div className={isLow ? 'flex items-center justify-between pr-8' : 'flex flex-col gap-4'}>
        <div>
          <Dialog.Title className="text-lg">
            {isText ? 'Get started with a font' : 'Draw your digital signature'}
          </Dialog.Title>
          {!isLow && (
            <p className="text-sm text-fore-200">
              {isText
                ? 'Add a cursive signature, or simply use your initials'
                : 'Some basic tools below to help you sign'}
            </p>
          )}
        </div>
        <RadioGroup.Root
          aria-label="How to sign"
          size="xs"
          value={isText ? 'type' : 'draw'}
          onValueChange={(mode) => {
            setIsText(mode === 'type')
            // A change of mode in either direction drops the strokes, so the pad is empty on
            // return. Text and font are kept.
            setDrawing(NO_DRAWING)
          }}
        >
          <RadioGroup.Item value="draw">Draw</RadioGroup.Item>
          <RadioGroup.Item value="type">Type</RadioGroup.Item>
        </RadioGroup.Root>
      </div>
      {isText && <FontSignature text={text} setText={setText} font={font} setFont={setFont} />}
      <div className="flex items-center gap-2">
        <Swatches label="Color" colors={COLORS} value={selectedColor} onValueChange={setSelectedColor} size={28} />
        {!isText && (
          <>
            <SignatureStrokePicker value={stroke} onValueChange={setStroke} className="ml-auto" />
            <ClearButton onClick={() => setDrawing(NO_DRAWING)} />
          </>
        )}
      </div>
      {isText ? (
        <div className="overflow-hidden rounded-lg">
          <TypedPreview {...typed} {...look} />
        </div>
      ) : (
        <SignaturePad {...look} className="rounded-lg" drawing={drawing} onDraw={setDrawing} strokeWidth={stroke} />
      )}
      <SignatureForm disabled={isText ? !typed.outline?.length : drawing.strokes.length === 0} onSubmit={save} />
    </div>
  )
}
