import { type MouseEvent, type ReactElement, type ReactNode, Suspense, useMemo, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getAllTags } from '@/documents/store/document-filters'
import type { DocumentRecord } from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { ActionItems, TagsForm } from '../late-parts'
import { stopPress } from './entry-gestures'
import { fitTags, useTagsRoom } from './tags-room'

interface MenuProps {
  readonly document: DocumentRecord
}

/**
 * Menus and forms would cost more than all else that a line shows, so each is made when its button is pressed first. The
 * button stays the same to whoever looks at it.
 */
function usePopup() {
  const [isWanted, setIsWanted] = useState(false)
  const open = (event: MouseEvent) => {
    event.stopPropagation()
    setIsWanted(true)
  }
  return { isWanted, button: { tabIndex: -1, type: 'button' as const, onDoubleClick: stopPress.onDoubleClick }, open }
}

export function DocumentItemActions({ document }: MenuProps) {
  const { isWanted, button, open } = usePopup()
  const props = {
    ...button,
    'aria-label': `Actions for "${document.title}"`,
    className:
      'flex size-6 cursor-pointer items-center justify-center rounded-md opacity-0 hover:bg-back-300 group-hover/entry:opacity-100 aria-expanded:opacity-100',
    children: <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={14} />,
  }
  if (!isWanted) return <button {...props} onClick={open} />
  return (
    <span {...stopPress}>
      <DropdownMenu.Root defaultOpen>
        <DropdownMenu.Trigger {...props} />
        <DropdownMenu.Content>
          <Suspense>
            <ActionItems documents={[document]} />
          </Suspense>
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </span>
  )
}

interface TagsButtonProps extends MenuProps {
  readonly className: string
  readonly children: ReactNode
}

/** A finger that misses it would open the document. */
const TAGS_REACH = 'relative pointer-coarse:before:absolute pointer-coarse:before:-inset-2.5'

function TagsButton({ document, className, children }: TagsButtonProps) {
  const { isWanted, button, open } = usePopup()
  const label = `Tags of "${document.title}"`
  const props = { ...button, 'aria-label': label, className: cx(TAGS_REACH, className), children }
  return isWanted ? (
    <OpenTagsForm document={document} button={<button {...props} />} />
  ) : (
    <button {...props} onClick={open} />
  )
}

function OpenTagsForm({ document, button }: MenuProps & { readonly button: ReactElement }) {
  const known = useStoreSelector(getAllTags)
  return (
    <TagsForm defaultOpen documents={[document]} tags={known}>
      {button}
    </TagsForm>
  )
}

const TAG = 'h-5 max-w-32 rounded-full px-2 text-2xs leading-5 font-semibold text-fore-200'

/** On a chosen line, a tag is a lighter place in it. */
const TAG_PILL = `${TAG} bg-back-300 group-data-selected/entry:bg-back-100/80 dark:group-data-selected/entry:bg-white/15 dark:group-data-selected/entry:text-white`

const ADD_TAG = 'Add tag'
/** Pixels of its icon */
const BESIDE_NAME = 17

/** As many tags as there is room for; all of them open the form. */
export function DocumentTags({ document }: MenuProps) {
  const room = useTagsRoom()
  const { tags = [] } = document
  // The first one shrinks to what there is.
  const shown = useMemo(() => Math.max(1, fitTags(tags, room)), [tags, room])
  const hidden = tags.length - shown
  return (
    <TagsButton document={document} className="flex max-w-full cursor-pointer gap-1 rounded-full">
      {tags.slice(0, shown).map((tag) => (
        <span key={tag} className={`${TAG_PILL} truncate`}>
          {tag}
        </span>
      ))}
      {hidden > 0 && <span className={`${TAG_PILL} shrink-0`}>+{hidden}</span>}
      {tags.length === 0 && (
        <span className={`${TAG} flex items-center gap-1.5 font-medium opacity-0 group-hover/entry:opacity-100`}>
          <QlIcon icon={ICON_DEFINITIONS.tag} width={11} />
          {fitTags([ADD_TAG], room - BESIDE_NAME) > 0 && ADD_TAG}
        </span>
      )}
    </TagsButton>
  )
}

/** Where there is room for their number only */
export const GridTagsButton = ({ document }: MenuProps) => (
  <TagsButton
    document={document}
    className="flex h-5 min-w-7 cursor-pointer items-center gap-1 rounded-full border border-fore-500 px-2 font-medium text-2xs hover:bg-back-next"
  >
    <QlIcon icon={ICON_DEFINITIONS.tag} width={12} />
    {document.tags?.length || <QlIcon icon={ICON_DEFINITIONS.plus} width={8} />}
  </TagsButton>
)
