import { type ComponentProps, type ReactElement, Suspense } from 'react'
import { lazyPart } from '@/core/async/load-part'
import type { AddTagsToDocuments } from '@/document-actions/tags-form'
import type { Thumbnail as DocumentThumbnail } from '@/document-actions/thumbnails/thumbnail'
import type { ActionItems as Items } from './document-list/action-items'
import type { OpenCreateMenu as CreateMenu } from './open-create-menu'
import type { SelectionPanels } from './right-panel'
import type { FolderItems as FolderMenuItems } from './tag-folders/folder-items'

// The list is on the screen before these have arrived.

const LateThumbnail = lazyPart<ComponentProps<typeof DocumentThumbnail>>(
  async () => (await import('@/document-actions/thumbnails/thumbnail')).Thumbnail,
)
const LateTags = lazyPart<ComponentProps<typeof AddTagsToDocuments>>(
  async () => (await import('@/document-actions/tags-form')).AddTagsToDocuments,
)
export const ActionItems = lazyPart<ComponentProps<typeof Items>>(
  async () => (await import('./document-list/action-items')).ActionItems,
)
export const FolderItems = lazyPart<ComponentProps<typeof FolderMenuItems>>(
  async () => (await import('./tag-folders/folder-items')).FolderItems,
)
export const LatePanel = lazyPart<ComponentProps<typeof SelectionPanels>>(
  async () => (await import('./right-panel')).SelectionPanels,
)

const LateCreateMenu = lazyPart<ComponentProps<typeof CreateMenu>>(
  async () => (await import('./open-create-menu')).OpenCreateMenu,
)

export function loadLateParts(): void {
  // Whoever needs one that has failed asks for it again.
  for (const { load } of [LateThumbnail, LateTags, ActionItems, LatePanel, LateCreateMenu])
    load().catch(() => undefined)
}

export const Thumbnail = (props: ComponentProps<typeof DocumentThumbnail>) => (
  <Suspense
    fallback={
      <span className="rounded-[2px] bg-back-300" style={{ height: props.size, width: props.size / Math.SQRT2 }} />
    }
  >
    <LateThumbnail {...props} />
  </Suspense>
)

/** Its child opens the form for tags. */
export const TagsForm = (props: ComponentProps<typeof AddTagsToDocuments> & { readonly children: ReactElement }) => (
  <Suspense fallback={props.children}>
    <LateTags {...props} />
  </Suspense>
)

/** Its child opens the menu with all ways to begin. */
export const OpenCreateMenu = (props: ComponentProps<typeof CreateMenu>) => (
  <Suspense fallback={props.children}>
    <LateCreateMenu {...props} />
  </Suspense>
)
