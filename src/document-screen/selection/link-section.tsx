/*
 * Edits where the selected link leads: a web address, a page or an area of a page. Addresses and
 * page numbers are written through the property source as soon as they are sound. An area is drawn
 * on the page instead, which clears the selection, so that path carries the link along and writes
 * through the annotation edition when drawing ends. LinkProperties keeps the former destinations,
 * because LinkDestination is mounted anew whenever the link or its address changes.
 */
import { useMemo, useState } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { setCurrentTool } from '@/canvas/toolbox/current-tool'
import { setLinkAreaChoice } from '@/canvas/toolbox/link-area-choice'
import { type LinkType, LinkTypeChoice } from '@/canvas/tools/link-type-choice'
import { useCurrentPageIndex } from '@/canvas/viewport/current-page'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { dispatch, getState } from '@/core/store/access'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import { clamp } from '@/core/values/numbers'
import { getAnnotation } from '@/documents/annotations/collection'
import { canvasBookSelectionClearAll, canvasPageSelectionSet } from '@/documents/annotations/selection'
import {
  buildHyperlinkUri,
  findDestinationPage,
  type HyperlinkDestination,
  parseHyperlinkUrl,
  parseWebAddress,
} from '@/documents/store/page-links'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { canvasAnnotationsEditionApply, canvasAnnotationsEditionCancel } from '@/sync/annotation-edition'
import { Button } from '@/ui/kit/button/button'
import { Input, type InputProps } from '@/ui/kit/input/input'
import { useTypedText } from '@/ui/kit/input/typed-text'
import { Field } from '@/ui/kit/property-panel'
import { messageText, translate } from '@/ui/messages/lookup'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import { HyperlinkPanel } from '../tool-properties/hyperlink-panel'
import { usePropertySource } from '../tool-properties/property-source'
import { useSelectionData } from './selection-data'

interface TextFieldProps extends Omit<InputProps, 'value'> {
  readonly value: string
  readonly onCommit: (text: string) => void
}

/** Takes what was typed when the user is done with it. */
function TextField({ value, onCommit, ...rest }: TextFieldProps) {
  // Leaving the field with the text unchanged commits nothing. Until something is typed, the given
  // value shows.
  const { typed, type, leaving } = useTypedText((text) => text !== value && onCommit(text))
  return <Input size="sm" variant="outline" ghost value={typed ?? value} onValueChange={type} {...leaving} {...rest} />
}

/**
 * Turns the page's index into the number people see: index 4 gives 5. A page that isn't found
 * gives 1; a website or no destination gives undefined, so the caller can fall back.
 */
const pageNumberOf = (destination: HyperlinkDestination | null, documentKey: DocumentKey): number | undefined =>
  destination && (destination.type === 'page' || destination.type === 'area')
    ? (findDestinationPage(destination, documentKey)?.index ?? 0) + 1
    : undefined

interface LinkProps {
  readonly link: AnnotationRecord
  readonly pageKey: PageKey
  readonly documentKey: DocumentKey
}

/** The link may have been changed since it began to wait for its area. */
async function writeArea({ link, pageKey, documentKey }: LinkProps, uri: string) {
  // Read again by id, so the edit starts from the present record. If the link has been deleted
  // meanwhile, nothing is written and no message appears.
  const stored = getAnnotation(getState(), pageKey, link.id)
  if (!stored) return
  try {
    await canvasAnnotationsEditionApply(documentKey, { [pageKey.pageId]: [stored] }, { link: { uri } })
    messageSuccess(translate('selectionMenu.link.destinationUpdated'))
  } catch {
    // The user has been told what went wrong.
    canvasAnnotationsEditionCancel(documentKey)
  }
}

/** The area is drawn with the tool that makes links; then the tool in hand comes back. */
function chooseArea({ link, pageKey, documentKey }: LinkProps): void {
  // Read before the switch to 'hyperlink' below, or there would be no earlier tool to return to.
  const toolBefore = getState().canvasCurrentTool
  const closeMessage = messageSuccess(translate('selectionMenu.link.drawArea'), { timeout: 'none' })
  // What is open beside the link would lie over the page.
  canvasBookSelectionClearAll()
  dispatch(setCurrentTool('hyperlink'))
  setLinkAreaChoice({
    link,
    pageKey,
    closeMessage: () => closeMessage?.(),
    // Tool and selection come back whether or not an area was drawn; without a target the link
    // keeps its destination.
    onEnd(target) {
      dispatch(setCurrentTool(toolBefore))
      canvasPageSelectionSet(pageKey, [link.id])
      if (target) void writeArea({ link, pageKey, documentKey }, target)
    },
  })
}

interface AddressFieldProps {
  readonly value: string
  readonly isWrong: boolean
  readonly onCommit: (text: string) => void
}

const AddressField = ({ value, isWrong, onCommit }: AddressFieldProps) => (
  <Field label={messageText('canvas.hyperlink.form.label.web')}>
    <TextField
      aria-label={messageText('canvas.hyperlink.form.label.web')}
      inputMode="url"
      placeholder={window.location.origin}
      value={value}
      error={isWrong}
      onCommit={onCommit}
    />
    {isWrong && (
      <p role="alert" className="text-right text-xs text-negative">
        Invalid URL
      </p>
    )}
  </Field>
)

interface PageFieldProps {
  readonly value: number
  readonly currentPage: number
  readonly onCommit: (page: number) => void
}

/**
 * Text that isn't a finite number is ignored. An empty field counts as 0, which the caller's
 * limits raise to 1.
 */
function PageField({ value, currentPage, onCommit }: PageFieldProps) {
  const label = messageText('canvas.hyperlink.form.label.pageNumber')
  return (
    <Field label={label}>
      <div className="flex items-center gap-2">
        <TextField
          aria-label={label}
          inputMode="numeric"
          className="min-w-0 flex-1"
          value={String(value)}
          onCommit={(text) => Number.isFinite(Number(text)) && onCommit(Number(text))}
        />
        <Button outline ghost size="xs" className="shrink-0" onClick={() => onCommit(currentPage)}>
          {messageText('canvas.hyperlink.form.button.useCurrentPage')}
        </Button>
      </div>
    </Field>
  )
}

interface LinkDestinationProps extends LinkProps {
  /** Where links have led while this was open, by link and kind */
  readonly former: Map<string, string>
}

/** Where the selected link leads. Each sound change is written at once; whoever has looked at another kind can come back. */
function LinkDestination({ link, pageKey, documentKey, former }: LinkDestinationProps) {
  const { change } = usePropertySource()
  const viewport = useViewport()
  const currentPage = useCurrentPageIndex(viewport) + 1
  // Upper limit for typed page numbers: with 10 pages, 25 becomes 10 and 2.6 becomes 3. Without a
  // viewport the limit is 1.
  const pageCount = viewport?.viewer.getPages().length ?? 1
  const uri = link.uri ?? ''
  const destination = useMemo(() => (uri ? parseHyperlinkUrl(uri) : null), [uri])
  // The kind the stored address stands for. An empty address, or one that is neither page nor
  // area, counts as a website.
  const written: LinkType = destination?.type === 'page' || destination?.type === 'area' ? destination.type : 'website'
  // A kind picked but not yet written; null shows the written one. Picking an area for the first
  // time changes only this, until the area is drawn.
  const [chosen, setChosen] = useState<LinkType | null>(null)
  const type = chosen ?? written
  const address = destination?.type === 'website' ? destination.location : ''
  const pageNumber = pageNumberOf(destination, documentKey) ?? currentPage
  // Only steers which page is brought into view for drawing; changing it writes nothing to the
  // link.
  const [areaPage, setAreaPage] = useState(pageNumber)
  // Holds refused text so that the field goes on showing it with its error, while the link keeps
  // its old address.
  const [wrongAddress, setWrongAddress] = useState<string | null>(null)

  const write = (next: string | undefined) => {
    if (next && next !== uri) {
      // Filed under the kind being left: going from a website to a page stores the web address
      // under 'website', where choose finds it on the way back. It must be stored before the
      // change, which mounts this component anew.
      former.set(`${link.id} ${written}`, uri)
      change('link', { uri: next }, true)
    }
    // Also reached when the address is the same, so the picked kind gives way to the written one.
    setChosen(null)
  }
  function writeAddress(text: string) {
    const isSound = Boolean(parseWebAddress(text))
    setWrongAddress(isSound ? null : text)
    if (isSound) write(buildHyperlinkUri({ type: 'website', url: text.trim() }))
  }
  function writePage(number: number) {
    // Page numbers start at 1 and indexes at 0. Where no page is found, the link stays as it is.
    const pageId = getPageAtIndex(documentKey.documentId, number - 1)(getState())?.id
    if (pageId) write(buildHyperlinkUri({ type: 'page', pageId, documentKey }))
  }
  function choose(next: LinkType) {
    setChosen(next)
    setWrongAddress(null)
    const before = former.get(`${link.id} ${next}`)
    // A remembered destination wins. Otherwise 'page' is written at once, with the page of the
    // former area or, coming from a website, the current page.
    if (before && next !== written) write(before)
    // The page that the field shows from now on
    else if (next === 'page') writePage(pageNumber)
  }
  function drawArea() {
    chooseArea({ link, pageKey, documentKey })
    viewport?.viewer.go({ index: areaPage - 1, fit: 'full' })
  }
  return (
    <>
      <Field label={messageText('canvas.hyperlink.form.label.linkTo')}>
        <LinkTypeChoice size="xs" value={type} onChange={choose} />
      </Field>
      {type === 'website' ? (
        <AddressField value={wrongAddress ?? address} isWrong={wrongAddress !== null} onCommit={writeAddress} />
      ) : (
        <PageField
          value={type === 'area' ? areaPage : pageNumber}
          currentPage={currentPage}
          onCommit={(number) => (type === 'area' ? setAreaPage : writePage)(clamp(Math.round(number), 1, pageCount))}
        />
      )}
      {type === 'area' && (
        <Button outline ghost size="sm" className="w-full justify-center" onClick={drawArea}>
          {messageText('canvas.hyperlink.form.button.chooseArea')}
        </Button>
      )}
    </>
  )
}

export function LinkProperties() {
  const { hyperlink, pageKey, documentKey } = useSelectionData().data
  // Made once and kept here, so it outlives the new key that each written address gives to
  // LinkDestination.
  const [former] = useState(() => new Map<string, string>())
  return (
    <>
      {hyperlink && pageKey && (
        <LinkDestination
          key={`${hyperlink.id} ${hyperlink.uri}`}
          link={hyperlink}
          pageKey={pageKey}
          documentKey={documentKey}
          former={former}
        />
      )}
      <HyperlinkPanel />
    </>
  )
}
