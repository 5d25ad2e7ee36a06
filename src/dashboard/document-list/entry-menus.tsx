import { Suspense, useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getAllTags } from '@/documents/store/document-filters'
import type { DocumentRecord } from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'
import { ActionItems, TagsForm } from '../late-parts'
import { stopPress } from './entry-gestures'
import { fitTags, useTagsRoom } from './tags-room'

interface MenuProps {
  readonly document: DocumentRecord
}

export const DocumentItemActions = ({ document }: MenuProps) => (
  <span {...stopPress}>
    <DropdownMenu.Root>
      <DropdownMenu.Trigger
        tabIndex={-1}
        aria-label={`Actions for "${document.title}"`}
        className="flex size-6 cursor-pointer items-center justify-center rounded-md opacity-0 hover:bg-back-300 group-hover/entry:opacity-100 aria-expanded:opacity-100"
      >
        <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={14} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <Suspense>
          <ActionItems document={document} />
        </Suspense>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  </span>
)

const TAG = 'h-5 shrink-0 rounded-full px-2 text-2xs leading-5 font-semibold text-fore-200'

/** On a chosen line, a tag is a lighter place in it. */
const TAG_PILL = `${TAG} bg-back-300 group-data-selected/entry:bg-back-100/80 dark:group-data-selected/entry:bg-white/15 dark:group-data-selected/entry:text-white`

/** As many tags as there is room for; all of them open the form. */
export function DocumentTags({ document }: MenuProps) {
  const known = useStoreSelector(getAllTags)
  const room = useTagsRoom()
  const { tags = [] } = document
  const shown = useMemo(() => fitTags(tags, room), [tags, room])
  const hidden = tags.length - shown
  return (
    <TagsForm documents={[document]} tags={known}>
      <button
        type="button"
        tabIndex={-1}
        aria-label={`Tags of "${document.title}"`}
        className="flex max-w-full cursor-pointer gap-1"
        onDoubleClick={stopPress.onDoubleClick}
      >
        {tags.slice(0, shown).map((tag) => (
          <span key={tag} className={TAG_PILL}>
            {tag}
          </span>
        ))}
        {hidden > 0 && <span className={TAG_PILL}>+{hidden}</span>}
        {tags.length === 0 && (
          <span className={`${TAG} flex items-center gap-1.5 font-medium opacity-0 group-hover/entry:opacity-100`}>
            <QlIcon icon={ICON_DEFINITIONS.tag} width={11} />
            Add tag
          </span>
        )}
      </button>
    </TagsForm>
  )
}

/** Where there is room for their number only */
export function GridTagsButton({ document }: MenuProps) {
  const known = useStoreSelector(getAllTags)
  const count = document.tags?.length ?? 0
  return (
    <TagsForm documents={[document]} tags={known}>
      <button
        type="button"
        tabIndex={-1}
        aria-label={`Tags of "${document.title}"`}
        className="flex h-5 min-w-7 cursor-pointer items-center gap-1 rounded-full border border-fore-500 px-2 font-medium text-2xs hover:bg-back-next"
        onDoubleClick={stopPress.onDoubleClick}
      >
        <QlIcon icon={ICON_DEFINITIONS.tag} width={12} />
        {count || <QlIcon icon={ICON_DEFINITIONS.plus} width={8} />}
      </button>
    </TagsForm>
  )
}
