/*
 * Moves documents between folders by changing their tags, and supplies both ends of the drag that
 * triggers it. The source hands over document ids and draws a pile as the drag image; the target
 * passes the ids to the move, which reports its outcome in messages. The menu command for moving
 * calls the same function, so both ways behave alike.
 */
import type { DragEvent } from 'react'
import { getState } from '@/core/store/access'
import { joinList } from '@/core/values/text'
import { updateDocumentTagsAction } from '@/documents/operations/document-edits'
import { getFolderPath } from '@/documents/store/document-filters'
import { isCloudDocument } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import type { FolderPath } from '@/documents/store/tag-folders'
import { createDragAndDropType } from '@/ui/kit/drag/drag-and-drop-type'
import { getRichMessage } from '@/ui/messages/lookup'
import { messageCritical, messageError, messageInfo, messageSuccess } from '@/ui/toasts/toasts-slice'

const [dragSource, dropTarget] = createDragAndDropType<readonly string[]>('document-ids')

export const HOME = 'Home'
/**
 * The empty path is home and has no last name, hence the fallback.
 */
export const folderName = (path: FolderPath): string => path.at(-1) ?? HOME

/** Changes the tags by which folders differ: what else a document is about stays. */
export async function moveIntoFolder(documentIds: readonly string[], path: FolderPath): Promise<void> {
  // The folder on show is taken as the place the documents come from. From Work/2024 to
  // Work/Plans, "Plans" is added, "2024" is removed and "Work" is left alone.
  const current = getFolderPath(getState())
  const added = path.filter((tag) => !current.includes(tag))
  const removed = current.filter((tag) => !path.includes(tag))
  // Documents outside the cloud are left out, and the counts in the messages below leave them out
  // too.
  const ids = documentIds.filter((id) => isCloudDocument(findDocument(id)))
  const intoFolder = folderName(path)
  if (ids.length === 0) return void messageInfo('Folders are kept in the cloud. Upload the document first.')
  if (added.length + removed.length === 0) {
    messageSuccess(getRichMessage('tagFolders.notifications.sameFolder')({ count: ids.length, intoFolder }))
    return
  }
  // Failures are keyed by document id. With 4 ids and 1 failure, moved is 3, and both the success
  // and the error message appear.
  const failures = await updateDocumentTagsAction(ids, added, removed)
  const moved = ids.length - failures.size
  if (moved > 0) {
    messageSuccess(getRichMessage('tagFolders.notifications.movedSuccessfully')({ count: moved, intoFolder }))
  }
  if (failures.size === 0) return
  // When nothing moved, the first failure stands for all; otherwise the documents left behind are
  // named.
  if (moved === 0) messageCritical(`moving documents into "${intoFolder}"`, [...failures.values()][0])
  else messageError(`${joinList([...failures.keys()].map((id) => `"${findDocument(id)?.title}"`))} could not be moved.`)
}

/** For whatever stands for a folder: documents can be dropped on it. */
export const useTagFolderDrop = (path: FolderPath, onComplete?: () => void) =>
  dropTarget({ onDrop: (_event, ids) => moveIntoFolder(ids, path).finally(onComplete) })

/** More than these lie exactly behind each other. */
const MOST_TURNED = 3

/** Copies of the lines that are dragged, as a loose pile */
function drawPile(event: DragEvent, ids: readonly string[]): void {
  const pile = document.createElement('div')
  // The pile has to be in the page to be drawn, so it is placed far above the visible part.
  Object.assign(pile.style, { position: 'fixed', top: '-5000px', width: '320px' })
  for (const id of ids) {
    // Ids without a line in the page add nothing to the pile. Escaping keeps a quote in an id from
    // breaking the selector.
    const entry = document.querySelector(`[data-document="${CSS.escape(id)}"]`)
    if (!entry) continue
    const copy = entry.cloneNode(true) as HTMLElement
    // Counts the copies already there, giving 0, 1, 2, 3, 3 and so on.
    const depth = Math.min(pile.childElementCount, MOST_TURNED)
    // Depths 0 to 3 turn by 0, 1, -2 and 3 degrees, so neighbours lean opposite ways.
    const turn = depth && (depth % 2 ? 1 : -1) * depth
    Object.assign(copy.style, {
      position: 'absolute',
      width: '100%',
      height: '40px',
      background: 'rgb(var(--back-100))',
      boxShadow: '0 2px 8px rgb(0 0 0 / 0.2)',
      transform: `translateY(${-3 * depth}px) rotate(${turn}deg)`,
    })
    pile.append(copy)
  }
  // The browser takes its picture of it right after this.
  document.getElementById('root')?.append(pile)
  event.dataTransfer.setDragImage(pile, 0, 0)
  // Removed when the drag ends, dropped or not; without this, piles would gather in the page.
  window.addEventListener('dragend', () => pile.remove(), { once: true })
}

/** The chosen documents go along with the one that is dragged. */
export const documentIdsDrag = (documentId: string, getSelected: () => ReadonlySet<string>) =>
  dragSource({ getData: () => [...new Set([...getSelected(), documentId])], setupGhostElement: drawPile })
