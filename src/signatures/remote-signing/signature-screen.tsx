/*
 * Shows a page on which a second device, often a phone, signs for the one that waits. The group id
 * from the address names the connection: `useSigningChannel` reports `ready` on it, and `submit`
 * later sends the drawing over the same channel. `SignatureScreen` owns the drawing, because the
 * pad changes it while the form needs to know whether it is empty. A group that is closed ends in
 * a failure view, whether that shows on arrival or on submitting.
 */
import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { getHistory } from '@/core/navigation/browser-history'
import { toApiAnnotation } from '@/sync/server-annotations/annotation-records'
import { FailureView } from '@/ui/failures/failure-view'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { LogoWatermark } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { cx } from '@/ui/style/class-names'
import { forgetMessage, messageCritical, messageError } from '@/ui/toasts/toasts-slice'
import { ClearButton, FIRST_STROKE, SignatureStrokePicker } from '../capture/pad-controls'
import { type Drawing, NO_DRAWING, SignaturePad } from '../pad/signature-pad'
import { signatureRecord } from '../pad/signature-record'
import { isClosedGroup, SigningChannel } from './status-channel'

const COLOR = '#000000'
/**
 * Milliseconds to wait, on arrival and on submitting, before the user hears of a missing
 * connection. Running out cancels nothing: the attempt goes on.
 */
const PATIENCE = 10_000
/**
 * Shared id of the message, by which a later success takes it away again.
 */
const NO_CONNECTION = 'signing connection'

const tellNoConnection = () =>
  messageError(
    'Oops, the connection with the host device could not be established, please check your internet connection and try again',
    { messageId: NO_CONNECTION },
  )

/** Tells the device that waits for the signature that somebody is here. */
function useSigningChannel(groupId: string) {
  // A box that stays the same object between renders, used like a ref. Putting a channel into it
  // causes no render, and `submit` reads whichever channel is current when it runs.
  const [channel] = useState(() => ({ current: undefined as SigningChannel | undefined }))
  const [isClosed, setIsClosed] = useState(false)
  useEffect(() => {
    // Sending `ready` without an error doesn't stop this timer; an `ok` that comes back does.
    const timer = setTimeout(() => tellNoConnection(), PATIENCE)
    const next = new SigningChannel(({ status }) => {
      if (status !== 'ok') return
      clearTimeout(timer)
      // The answer may come after the timer ran out, with the message already in view.
      forgetMessage(NO_CONNECTION)
    })
    channel.current = next
    next.post(groupId, { status: 'ready' }).catch((failure) => {
      console.warn('The other device does not answer', failure)
      // Without this the message could come a second time, or turn up over the view of a closed
      // group.
      clearTimeout(timer)
      // The cleanup has emptied or replaced the box by the time an old channel fails, and that
      // failure says nothing about the present one.
      if (channel.current !== next) return
      if (isClosedGroup(failure)) setIsClosed(true)
      else tellNoConnection()
    })
    return () => {
      clearTimeout(timer)
      // Emptied before closing, so that a post which fails because of the closing is taken for an
      // old one above.
      channel.current = undefined
      next.close()
    }
  }, [groupId, channel])
  // `close` only marks the group as closed, for a submit that finds it so; the channel itself is
  // closed by the cleanup.
  return { channel, isClosed, close: () => setIsClosed(true) }
}

interface FormProps {
  readonly isEmpty: boolean
  readonly onSwap: () => void
  readonly onSubmit: () => unknown
}

function SignatureForm({ isEmpty, onSwap, onSubmit }: FormProps) {
  return (
    <div className="relative flex size-full flex-col items-center justify-end gap-3 bg-back-100 p-6 text-center text-fore-100">
      <h1 className="text-xl font-semibold">Sign with your finger or pen</h1>
      <p className="text-sm text-fore-200">Signature will sync back to your Quillory PDF app</p>
      <Button
        plain
        color="primary"
        shape="pill"
        className="min-w-40 justify-center"
        disabled={isEmpty}
        onClick={onSubmit}
      >
        Submit
      </Button>
      <p className="flex items-center gap-1.5 text-xs text-fore-200">
        <QlIcon icon={ICON_DEFINITIONS.secured} width={14} className="text-ink-400" />
        Quillory secured
      </p>
      <IconButton
        label="Swap sizes"
        icon={ICON_DEFINITIONS.swap}
        onClick={onSwap}
        className="absolute z-10 size-10 rounded-full border border-fore-500 bg-back-200 max-md:-top-5 md:-right-5"
      />
    </div>
  )
}

/**
 * The drawing lives in the screen, which submits it; pen width and measured size stay within the
 * pad.
 */
interface FullPadProps {
  readonly drawing: Drawing
  readonly setDrawing: Dispatch<SetStateAction<Drawing>>
  readonly hasToolsBelow: boolean
}

/** Paper as large as there is room, with its tools where no stroke is being drawn */
function FullSignaturePad({ drawing, setDrawing, hasToolsBelow }: FullPadProps) {
  // Undefined until the first measurement, and no pad is rendered before that, as it needs a size
  // in pixels.
  const [size, setSize] = useState<{ readonly width: number; readonly height: number }>()
  const [stroke, setStroke] = useState(FIRST_STROKE)
  // Also runs when the sizes are swapped or the device is turned. The pad then fits the strokes to
  // its new size: from 800 by 400 to 400 by 400 they are halved and moved up by 100, to stay in
  // the middle.
  const measure = useResizeObserverRef<HTMLDivElement>(([entry]) => {
    if (entry) setSize({ width: entry.contentRect.width, height: entry.contentRect.height })
  })
  // The row around the panels lets the pointer through, so a stroke can begin between them; the
  // panels themselves have to take it back.
  const panel = 'pointer-events-auto rounded-lg bg-back-100 p-1 shadow-md'
  return (
    <div ref={measure} className="size-full bg-white">
      {size && (
        <SignaturePad
          {...size}
          color={COLOR}
          drawing={drawing}
          onDraw={setDrawing}
          strokeWidth={stroke}
          renderDrawing={(isDrawing) =>
            !isDrawing && (
              <div
                className={cx(
                  'pointer-events-none absolute inset-x-3 top-3 flex justify-between',
                  hasToolsBelow && 'max-md:top-auto max-md:bottom-3',
                )}
              >
                <div className={panel}>
                  <SignatureStrokePicker value={stroke} onValueChange={setStroke} />
                </div>
                <div className={panel}>
                  <ClearButton onClick={() => setDrawing(NO_DRAWING)} />
                </div>
              </div>
            )
          }
        />
      )}
    </div>
  )
}

const Submitted = () => (
  <main className="flex min-h-dvh flex-col items-center justify-center gap-10 bg-back-100 p-8 text-center text-fore-100 md:flex-row md:gap-16">
    <div className="flex max-w-80 flex-col items-center gap-4">
      <LogoWatermark width={120} />
      <h1 className="flex items-center gap-2 text-xl font-semibold">
        <QlIcon icon={ICON_DEFINITIONS.circleCheck} width={24} className="text-success-500" />
        Signature submitted
      </h1>
      <p className="text-fore-200">Check your Quillory PDF app to accept your new signature</p>
    </div>
    <div className="flex w-full max-w-80 items-end gap-4 rounded-xl border border-fore-500 bg-back-200 pt-6 pr-5 pl-6 text-left">
      <p className="flex-1 self-center pb-6 font-semibold">Download our app for a more delightful experience</p>
      <PhonePicture />
    </div>
  </main>
)

/** A phone with a signed page on it, which stands on the lower edge of its card */
const PhonePicture = () => (
  <svg viewBox="0 0 80 104" role="img" aria-label="mobile app preview" className="w-[60px] shrink-0 md:w-20">
    <path
      d="M4 104V14A10 10 0 0 1 14 4h52a10 10 0 0 1 10 10v90"
      className="fill-ink-500 stroke-fore-300"
      strokeWidth="2"
    />
    <path d="M11 104V18h58v86" fill="#fff" />
    <path d="M19 30h42M19 39h42M19 48h30" stroke="#CACBCE" strokeWidth="3" strokeLinecap="round" />
    <path d="M22 78q6-16 9-2t9-5 12 2" fill="none" stroke="#3054B4" strokeWidth="2.5" strokeLinecap="round" />
    <path d="M19 88h42" stroke="#878E97" strokeWidth="1.5" />
  </svg>
)

/** Signs on this device for another one, which has shown the address of this page. */
export function SignatureScreen() {
  // Read once, so a later change of the address doesn't move a running session to another group.
  const [groupId] = useState(() => new URLSearchParams(getHistory().location.search).get('groupId') ?? '')
  const [drawing, setDrawing] = useState(NO_DRAWING)
  const [hasSubmitted, setHasSubmitted] = useState(false)
  const [isSwapped, setIsSwapped] = useState(false)
  const { channel, isClosed, close } = useSigningChannel(groupId)

  async function submit(): Promise<void> {
    // A slow connection gets the message while the post is still under way; the `finally` below
    // stops the timer if the post ends sooner.
    const timer = setTimeout(tellNoConnection, PATIENCE)
    try {
      const annotation = toApiAnnotation(signatureRecord(drawing.strokes.flat(), COLOR))
      await channel.current?.post(groupId, { status: 'submit', annotation })
      // The post may have succeeded after the timer had put up its message.
      forgetMessage(NO_CONNECTION)
      setHasSubmitted(true)
    } catch (failure) {
      // A closed group can't be submitted to again, so the whole screen gives way. After another
      // failure the drawing stays, for a further try.
      if (isClosedGroup(failure)) close()
      else messageCritical('submitting signature', failure)
    } finally {
      clearTimeout(timer)
    }
  }

  // These returns stand below the hooks, which React needs to be called in the same order on each
  // render.
  if (isClosed) {
    return (
      <FailureView
        className="h-dvh bg-back-100"
        icon={<LogoWatermark />}
        title="This link was used already, or is too old."
        description="Ask for a new one."
      />
    )
  }
  // The screen itself stays mounted, so its channel is open until the user leaves the page.
  if (hasSubmitted) return <Submitted />
  // Swapping works the opposite way on narrow and wide screens. Below the `md` breakpoint the pad
  // lies above the form and has a third of the height at first, two thirds once swapped: 300 and
  // then 600 of 900. From `md` on it stands to the right with two thirds of the width first, then
  // one third. The two pairs of `grow` classes have to be changed together.
  return (
    <main className="flex h-dvh flex-col-reverse overflow-hidden md:flex-row">
      <div className={cx('min-h-0 min-w-0 basis-0', isSwapped ? 'grow md:grow-2' : 'grow-2 md:grow')}>
        <SignatureForm
          isEmpty={drawing.strokes.length === 0}
          onSwap={() => setIsSwapped(!isSwapped)}
          onSubmit={submit}
        />
      </div>
      <div className={cx('min-h-0 min-w-0 basis-0', isSwapped ? 'grow-2 md:grow' : 'grow md:grow-2')}>
        <FullSignaturePad drawing={drawing} setDrawing={setDrawing} hasToolsBelow={isSwapped} />
      </div>
    </main>
  )
}
