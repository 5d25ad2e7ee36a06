import { startTransition, useEffect, useRef, useState } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import type { PageKey } from '@/core/values/document-keys'
import type { PageTextResult } from '@/pdf-worker/contract'
import { onPageText } from '../pages/rasters/page-text'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import { BY_ITSELF } from '../viewport/viewport-motion'
import { pageName } from './document-viewer-instance'

/** A hyphen at the end of a line, and the rest of its word: letters of one kind */
const PARTED_WORD = /(?:(?<=\p{Ll})[-\u2010]\n(?=\p{Ll})|(?<=\p{Lu})[-\u2010]\n(?=\p{Lu}))(\S+)\s?/gu

/** Line by line, each with whole words */
export const readableText = ({ lines }: PageTextResult): string =>
  lines
    .map(({ text }) => text)
    .join('')
    .replace(PARTED_WORD, '$1\n')

interface PageWordsProps {
  readonly pageKey: PageKey
  readonly pageIndex: number
  readonly viewer: DocumentViewerInstance
}

/**
 * The page for screen readers, which see nothing in its pictures. Browsers treat what a style sheet writes as part of the
 * looks: it can be heard, but neither selected, copied, found nor translated. That leaves all this to the tools for text.
 */
export function PageWords({ pageKey: { pageId }, pageIndex, viewer }: PageWordsProps) {
  const words = useRef<HTMLParagraphElement>(null)
  const [text, setText] = useState<string>()
  useEffect(() => onPageText(pageId, (read) => startTransition(() => setText(read && readableText(read)))), [pageId])
  // A screen reader takes the browser's cursor along. Where it reads on, the view follows, and so do the next pages.
  useDocumentEvent('selectionchange', () => {
    const isRead = words.current && getSelection()?.anchorNode === words.current
    if (isRead && viewer.getCurrentPage() !== pageIndex) {
      viewer.go({ index: pageIndex, fitTo: 'row', preserveScale: true }, undefined, BY_ITSELF)
    }
  })
  if (text === undefined) return null
  return (
    <section aria-label={pageName(pageIndex, viewer.getPages().length)}>
      <p
        ref={words}
        lang=""
        className="page-words"
        data-words={text || 'This page has no text. It may be a picture.'}
      />
    </section>
  )
}
