/*
 * Keeps two dialogs in modules that are imported on demand; calling the last function starts both
 * imports early.
 */
import { lazyPart } from '@/core/async/load-part'

export const BookmarkDialog = lazyPart(async () => (await import('./bookmark-dialog')).BookmarkDialog)
export const HyperlinkDialog = lazyPart(async () => (await import('./hyperlink-dialog')).HyperlinkDialog)

export const fetchToolDialogs = () => [BookmarkDialog.load(), HyperlinkDialog.load()]
