/*
 * Turns typed text into the outline of a signature and shows it, with the field and the font
 * choice that feed it. `useTypedOutline` does the asynchronous work for the large preview and for
 * each small font sample alike. Text and font belong to the caller, who passes them to the hook
 * and spreads its result into `TypedPreview`.
 */
import { useEffect, useState } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { AnnotationPreview } from '@/canvas/renderers/annotation-preview'
import type { Path } from '@/core/geometry/path-commands'
import { Button } from '@/ui/kit/button/button'
import { Input } from '@/ui/kit/input/input'
import { Loading } from '@/ui/kit/loading'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { SIGNATURE_FONT_IDS, SIGNATURE_FONTS, type SignatureFontId, typedSignature } from '../pad/signature-fonts'
import { signatureRecord } from '../pad/signature-record'

/**
 * Neither field is set until the first result; after that one of them is. Blank text gives an
 * outline of length zero, which is a result and not a state of loading.
 */
interface Typed {
  readonly outline?: Path
  readonly hasFailed?: boolean
}

/** The outline of the latest text; the one before it stays in view until then. */
export function useTypedOutline(text: string, font: SignatureFontId) {
  const [{ outline, hasFailed = false }, setTyped] = useState<Typed>({})
  // Counting up changes the effect's dependencies, which runs it again for the same text and font.
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt does the same again
  useEffect(() => {
    // Outlines may arrive in another order than they were asked for. Each run has its own flag, so
    // a slow result for "Jan" can't replace that for "Jane".
    let isLatest = true
    typedSignature(text, font).then(
      (next) => isLatest && setTyped({ outline: next }),
      (failure) => {
        console.warn('Drawing a typed signature failed', failure)
        // Drops the former outline too, so the preview shows the failure instead of letters that
        // don't match the text.
        if (isLatest) setTyped({ hasFailed: true })
      },
    )
    // React calls this before the next run and on unmount, so a late result sets no state.
    return () => {
      isLatest = false
    }
  }, [text, font, attempt])
  return { outline, hasFailed, retry: () => setAttempt(attempt + 1) }
}

interface TypedPreviewProps extends ReturnType<typeof useTypedOutline> {
  readonly color: string
  readonly width: number
  readonly height: number
}

const PADDING = 20

export function TypedPreview({ outline, hasFailed, retry, color, width, height }: TypedPreviewProps) {
  // An empty outline makes no record: blank text shows plain white paper, without spinner or
  // alert.
  const record: AnnotationRecord | undefined = outline?.length ? signatureRecord(outline, color) : undefined
  return (
    <div className="flex items-center justify-center bg-white text-black" style={{ width, height }}>
      {record && <AnnotationPreview annotation={record} width={width} height={height} center padding={PADDING} />}
      {!outline && !hasFailed && <Loading />}
      {hasFailed && (
        <div role="alert" className="flex flex-col items-center gap-2 text-sm">
          The handwriting could not be loaded.
          <Button size="sm" plain primary onClick={retry}>
            Retry
          </Button>
        </div>
      )}
    </div>
  )
}

interface FontSignatureProps {
  readonly text: string
  readonly setText: (text: string) => void
  readonly font: SignatureFontId
  readonly setFont: (font: SignatureFontId) => void
}

/** What is written, and in whose hand */
export const FontSignature = ({ text, setText, font, setFont }: FontSignatureProps) => (
  <div className="flex items-center gap-2">
    <Input
      aria-label="Signature"
      variant="outline"
      size="sm"
      value={text}
      onValueChange={setText}
      className="min-w-0 flex-1"
      autoComplete="off"
      spellCheck={false}
    />
    <RadioGroup.Root
      aria-label="Font"
      size="xs"
      value={font}
      onValueChange={(next) => setFont(next as SignatureFontId)}
    >
      {SIGNATURE_FONT_IDS.map((id) => (
        <RadioGroup.Item key={id} value={id} aria-label={SIGNATURE_FONTS[id].name}>
          <FontSample font={id} />
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  </div>
)

const SAMPLE = 'Ab'

/** Two letters of a font, drawn as the signature will be */
function FontSample({ font }: { readonly font: SignatureFontId }) {
  // A failure is not shown here: the sample stays an empty box of the same size, and the item
  // keeps its font name as label.
  const { outline } = useTypedOutline(SAMPLE, font)
  return (
    <span className="flex h-5 w-8 items-center justify-center">
      {outline && (
        <AnnotationPreview annotation={signatureRecord(outline, 'currentColor')} width={32} height={18} center />
      )}
    </span>
  )
}
