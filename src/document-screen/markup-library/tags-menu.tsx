import { type FormEvent, useEffect, useState } from 'react'
import { getState, useStoreSelector } from '@/core/store/access'
import { toSearchText } from '@/core/text/search-text'
import { updateMarkups } from '@/sync/markup-library/library-changes'
import { requireMarkups } from '@/sync/markup-library/library-sync'
import { getMarkup, getMarkups, MOST_IN_TAG, normalizeTag } from '@/sync/markup-library/saved-markups'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { Input } from '@/ui/kit/input/input'
import { messageError } from '@/ui/toasts/toasts-slice'
import { tagsOf } from './library-groups'

type Ids = readonly string[]

const markupsOf = (ids: Ids) => ids.flatMap((id) => getMarkup(id)(getState()) ?? [])

const addTag = (ids: Ids, tag: string) =>
  updateMarkups(markupsOf(ids).flatMap(({ id, tags }) => (tags.includes(tag) ? [] : [{ id, tags: [tag, ...tags] }])))
const removeTag = (ids: Ids, tag: string) =>
  updateMarkups(
    markupsOf(ids).flatMap(({ id, tags }) =>
      tags.includes(tag) ? [{ id, tags: tags.filter((other) => other !== tag) }] : [],
    ),
  )

const sizeIn = (markups: ReturnType<typeof markupsOf>, tag: string) =>
  markups.filter(({ tags }) => tags.includes(tag)).length

/** What all have comes first, then what some have. It stays so while somebody is choosing: rows don't flee. */
function tagsInOrder(ids: Ids): readonly string[] {
  const chosen = markupsOf(ids)
  return tagsOf(Object.values(getMarkups(getState()))).toSorted(
    (a, b) => sizeIn(chosen, b) - sizeIn(chosen, a) || a.localeCompare(b),
  )
}

/** Puts tags on markups of the library, and takes them off again. */
export function TagsMenu({ ids }: { readonly ids: Ids }) {
  const collection = useStoreSelector(getMarkups)
  // All tags of a markup go to the server together: another device may have given it some.
  useEffect(() => requireMarkups({ forceUpdate: true }), [])
  const [first] = useState(() => tagsInOrder(ids))
  const [text, setText] = useState('')
  const typed = normalizeTag(text)
  const present = tagsOf(Object.values(collection))
  const all = [...present.filter((tag) => !first.includes(tag)), ...first.filter((tag) => present.includes(tag))]
  const shown = all.filter((tag) => toSearchText(tag).includes(toSearchText(typed)))
  const chosen = ids.flatMap((id) => collection[id] ?? [])

  function add() {
    if (!typed) return
    if (typed.length > MOST_IN_TAG) return void messageError(`Tag cannot be longer than ${MOST_IN_TAG} characters.`)
    addTag(ids, typed)
    setText('')
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    event.stopPropagation()
    add()
  }
  return (
    <form onSubmit={submit} noValidate className="flex w-60 flex-col gap-2 p-3">
      <h3 className="flex items-center gap-2 font-semibold text-sm">
        <QlIcon icon={ICON_DEFINITIONS.tag} width={14} className="text-fore-200" />
        Edit tags
      </h3>
      <Input
        ghost
        variant="outline"
        size="sm"
        autoFocus
        autoComplete="off"
        aria-label="Search or create new tag"
        placeholder="Search or create new tag"
        value={text}
        onValueChange={(next) => setText(String(next))}
      />
      <div className="-mx-1 flex max-h-52 flex-col overflow-y-auto px-1">
        {typed !== '' && !all.includes(typed) && (
          <Button size={null} className="min-h-control gap-2.5 rounded-sm px-1 text-xs" onClick={add}>
            <QlIcon icon={ICON_DEFINITIONS.plus} width={12} />
            <span className="truncate">{typed}</span>
          </Button>
        )}
        {shown.map((tag) => {
          const held = sizeIn(chosen, tag)
          return (
            <label
              key={tag}
              className="flex min-h-control cursor-pointer items-center gap-2.5 rounded-sm px-1 text-xs hover:bg-back-200"
            >
              <Checkbox.Root
                size="xs"
                isChecked={held > 0 && (held === chosen.length || 'indeterminate')}
                onCheckedChange={() => (held > 0 ? removeTag(ids, tag) : addTag(ids, tag))}
              />
              <span className="truncate">{tag}</span>
            </label>
          )
        })}
        {all.length === 0 && typed === '' && <p className="py-1 text-fore-200 text-xs">No Tags</p>}
      </div>
    </form>
  )
}
