import { startTransition, useEffect, useRef, useState } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import type { PageKey } from '@/core/values/document-keys'
import type { PageTextResult } from '@/pdf-worker/contract'
import { onPageText } from '../pages/rasters/page-text'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import { BY_ITSELF } from '../viewport/viewport-motion'
import { pageName } from './document-viewer-instance'

interface Piece {
  readonly headingLevel?: number | undefined
  /** Line by line */
  readonly text: string
}

const NO_TEXT: readonly Piece[] = [{ text: 'This page has no text. It may be a picture.' }]

/** A hyphen at the end of a line, and the rest of its word: letters of one kind */
const PARTED_WORD = /(?:(?<=\p{Ll})[-\u2010\u2011]\n(?=\p{Ll})|(?<=\p{Lu})[-\u2010\u2011]\n(?=\p{Lu}))(\S+)\s?/gu

/** The browser lays them out within a frame; plans have thousands. */
const MOST_LINES = 100
const FRAME_MS = 16

/** Headings, and the lines between them; a word that goes on in the next line is read in one. */
function toPieces({ lines }: PageTextResult): readonly Piece[] {
  const pieces: { headingLevel: number | undefined; lines: string[] }[] = []
  for (const { text, headingLevel } of lines) {
    const last = pieces.at(-1)
    if (last && last.headingLevel === headingLevel && last.lines.length < MOST_LINES) last.lines.push(text)
    else pieces.push({ headingLevel, lines: [text] })
  }
  return pieces.map((piece) => ({
    headingLevel: piece.headingLevel,
    text: piece.lines.join('').replace(PARTED_WORD, '$1\n'),
  }))
}

/** One after the other: nothing that moves waits for them. */
function usePieces(pageId: string): readonly Piece[] | undefined {
  const [pieces, setPieces] = useState<readonly Piece[]>()
  const [count, setCount] = useState(1)
  useEffect(() => onPageText(pageId, (text) => startTransition(() => setPieces(text && toPieces(text)))), [pageId])
  useEffect(() => {
    if (!pieces || count >= pieces.length) return
    const timer = setTimeout(() => setCount(count + 1), FRAME_MS)
    return () => clearTimeout(timer)
  }, [pieces, count])
  return pieces && (pieces.length > 0 ? pieces.slice(0, count) : NO_TEXT)
}

interface PageWordsProps {
  readonly pageKey: PageKey
  readonly pageIndex: number
  readonly viewer: DocumentViewerInstance
}

/**
 * The page for screen readers, which see nothing in its pictures. Browsers take what a style sheet writes for a part of the
 * looks: it can be heard, but neither selected, copied, found nor translated. All that is left to the tools for text.
 */
export function PageWords({ pageKey: { pageId }, pageIndex, viewer }: PageWordsProps) {
  const section = useRef<HTMLElement>(null)
  const pieces = usePieces(pageId)
  // A screen reader takes the browser's cursor along. Where it reads on, the view follows, and so do the next pages.
  useDocumentEvent('selectionchange', () => {
    const cursor = getSelection()?.anchorNode
    if (!cursor || !section.current?.contains(cursor) || viewer.getCurrentPage() === pageIndex) return
    viewer.go({ index: pageIndex, fitTo: 'row', preserveScale: true }, undefined, BY_ITSELF)
  })
  if (!pieces) return null
  return (
    // The language is that of the document, which nobody knows.
    <section ref={section} aria-label={pageName(pageIndex, viewer.getPages().length)} lang="" className="page-words">
      {pieces.map(({ headingLevel, text }, index) => {
        const Line = headingLevel ? (`h${headingLevel}` as 'h1') : 'p'
        // biome-ignore lint/suspicious/noArrayIndexKey: a page has the same pieces for as long as it is shown.
        return <Line key={index} data-words={text} />
      })}
    </section>
  )
}
