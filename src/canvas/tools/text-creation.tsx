import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { isTextType } from '@/annotations/kinds'
import type { AnnotationRecord } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { inflateQuadBy } from '@/core/geometry/quads'
import { useLatestRef } from '@/core/hooks/values'
import { getState } from '@/core/store/access'
import { canvasBookSelectionClearAll, hasAnySelection } from '@/documents/annotations/selection'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Graphics } from '../graphics/graphics'
import { frameAround, layoutFrame } from '../interaction/grippers/frame-layout'
import { type SatelliteButton, Satellites } from '../interaction/grippers/satellites'
import { growWithLateFonts } from '../interaction/late-fonts'
import { useLiveScale } from '../interaction/selection-box'
import { singleAnnotationBounds } from '../interaction/selection-geometry'
import { abortContentSnapping } from '../interaction/snapping/compute-snapping'
import { useUnfinishedWork } from '../interaction/unfinished-work'
import { inFieldFrame } from '../renderers/text/field-frame'
import { TextArea, type TextRecord } from '../renderers/text/text-area'
import { moveOntoPage } from '../renderers/text/text-on-page'
import { getToolsAnnotation, useToolsAnnotation } from '../toolbox/edited-annotation'
import { useStream } from '../viewport/pointer-surface/playground'
import { Creation, type CreationProps, type MarkupCreation } from './creation'
import type { BaseProps, PageTool } from './tool-base'

const isText = (annotation: unknown): annotation is TextRecord =>
  typeof annotation === 'object' && annotation !== null && isTextType((annotation as AnnotationRecord).type)

/** The text of a new markup, while it is written */
export interface NewText {
  readonly isWriting: boolean
  /** A press that has ended the writing does nothing else. */
  readonly hasJustEnded: () => boolean
  readonly begin: (box: AnnotationRecord) => void
  readonly change: (content: string) => void
  /** Shows others what is written so far. */
  readonly keep: () => void
  /** Keeps the markup, unless nothing is written in it. */
  readonly finish: () => void
  readonly discard: () => void
}

/** The latest press while something was written, on whichever page: each page has a tool of its own. */
let pressWhileWriting: PointerEvent | undefined
const keepPress = (press: PointerEvent) => {
  pressWhileWriting = press
}

/** For tools whose markup is placed first, and then written */
export function useNewText({ page, surface, interaction }: PageTool, creation: MarkupCreation): NewText {
  const [isWriting, setIsWriting] = useState(false)
  const isOpen = useRef(false)

  const close = (): AnnotationRecord | null => {
    if (!isOpen.current) return null
    isOpen.current = false
    document.removeEventListener('pointerdown', keepPress, true)
    setIsWriting(false)
    const written = getToolsAnnotation()
    return isText(written) ? written : null
  }
  const save = async (text: AnnotationRecord) => {
    const [id] = await creation.saveCreation(text, { isWritten: true })
    if (id) await growWithLateFonts(page.pageId, id, id, page.dimensions)
  }
  const finish = () => {
    const written = close()
    if (!written) return
    const { placeholder: _placeholder, ...annotation } = written
    // It is on the page before its preview goes: nothing flickers.
    if (annotation.content?.trim()) save(annotation).catch(reportError)
    else creation.takeFromPage()
    creation.setCreationNow(null)
  }
  const show = (box: AnnotationRecord) =>
    creation.setCreationNow(isText(box) ? moveOntoPage(box, page.dimensions) : box)
  const latest = useLatestRef(finish)
  // Another tool, or a page that has left the view
  useLayoutEffect(() => () => latest.current(), [latest])
  useStream(surface.start$, finish)
  return {
    isWriting,
    hasJustEnded: () => pressWhileWriting !== undefined && pressWhileWriting === surface.currentMouse?.event,
    begin(box) {
      abortContentSnapping()
      interaction.transform.setSnapping(null)
      // Also what was written on another page just now
      if (hasAnySelection(getState())) canvasBookSelectionClearAll()
      isOpen.current = true
      document.addEventListener('pointerdown', keepPress, true)
      // Within the tap itself: else a phone shows no keyboard.
      flushSync(() => {
        show({ ...box, content: '', placeholder: 'Type text...' })
        setIsWriting(true)
      })
    },
    change(content) {
      const written = getToolsAnnotation()
      if (isText(written)) show(autosizeTextAnnotation({ ...written, content }, page.dimensions, { heightOnly: true }))
    },
    keep() {
      const written = isOpen.current && getToolsAnnotation()
      if (isText(written) && written.content?.trim()) creation.putOnPage(written).catch(reportError)
    },
    finish,
    discard() {
      const written = close()
      const hasWords = Boolean(written?.content?.trim())
      // A hand that meant the button beside it gets them back by Undo.
      if (written && hasWords) creation.putOnPage(written).catch(reportError)
      creation.takeFromPage(hasWords)
      creation.setCreationNow(null)
    },
  }
}

interface ButtonsProps {
  readonly tool: PageTool
  readonly text: TextRecord
  readonly writing: NewText
}

/** Beside the box: keeps what is written, or throws it away */
function TextButtons({ tool, text, writing }: ButtonsProps) {
  const { dimensions } = tool.page
  const scale = useLiveScale(tool.viewport)
  const layout = useMemo(() => {
    const bounds = singleAnnotationBounds(inFieldFrame(text))
    return layoutFrame(frameAround(inflateQuadBy(bounds, ...bounds.offset), scale), dimensions, scale)
  }, [text, dimensions, scale])
  const buttons: readonly SatelliteButton[] = [
    {
      name: 'textConfirm',
      label: 'Text Confirm Gripper',
      icon: ICON_DEFINITIONS.check,
      isActive: Boolean(text.content?.trim()),
      onRelease: writing.finish,
    },
    {
      name: 'text',
      label: 'Text Cancel Gripper',
      icon: ICON_DEFINITIONS.cancel,
      iconScale: 1.2,
      isActive: true,
      onRelease: writing.discard,
    },
  ]
  return (
    <Graphics.Absolute>
      <Satellites buttons={buttons} layout={layout} scale={scale} />
    </Graphics.Absolute>
  )
}

interface TextCreationProps extends BaseProps, Pick<CreationProps, 'withOutline'> {
  readonly creation: MarkupCreation
  readonly writing: NewText
  readonly children?: ReactNode
}

/** The layer of a tool whose markup is written: with the text's editor */
export function TextCreation({ creation, writing, withOutline, ...base }: TextCreationProps) {
  const { page } = base.tool
  const unfinished = useToolsAnnotation((annotation) => annotation)
  const text = writing.isWriting && isText(unfinished) ? unfinished : null
  useUnfinishedWork(() => {
    const after = writing.isWriting && getToolsAnnotation()
    const { begun: before } = creation
    if (!isText(after) || (before?.content ?? '').trim() === (after.content ?? '').trim()) return null
    return { changes: [before ? { before, after } : { after }] }
  })
  return (
    <>
      <Creation
        {...base}
        withOutline={text ? 1 : withOutline}
        endChildren={text && <TextButtons tool={base.tool} text={text} writing={writing} />}
      />
      {text && (
        <TextArea
          text={text}
          dimensions={page.dimensions}
          viewportIndex={page.viewportIndex}
          onChange={writing.change}
          onKeep={writing.keep}
          onDone={writing.finish}
          onDelete={writing.discard}
        />
      )}
    </>
  )
}
