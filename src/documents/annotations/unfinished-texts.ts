import { createKeyValueStore } from '@/core/storage/key-value-store'

/**
 * Words go into their markup when the user has written them all. Until then they are kept here: whoever opens the document
 * after the browser has crashed finds them on the page.
 */
export const unfinishedTexts = createKeyValueStore<string>('unfinishedTexts')
