import { favoriteToolbarsStore, toolsOf } from '@/canvas/toolbox/favorite-toolbars'
import { buildFavoriteToolbarFromFile, createFavoriteToolbar } from '@/canvas/toolbox/toolbar-changes'
import { type ApiToolbar, type FavoriteToolbarRecord, toApiToolbarTool } from '@/canvas/toolbox/toolbar-records'
import { saveFile } from '@/core/files/device-files'
import { isPlainObject } from '@/core/values/records'
import { messageCritical, messageError } from '@/ui/toasts/toasts-slice'

export const TOOLBAR_FILE_EXTENSION = '.quillorytoolbar'

const fileNameOf = (name: string) => name.replace(/[^A-Za-z0-9\s]/g, '_').replace(/\s+/g, '') + TOOLBAR_FILE_EXTENSION

/** A toolbar to give away */
export function toolbarFile(toolbar: FavoriteToolbarRecord): File {
  const { id, name, icon } = toolbar
  const tools = toolsOf(favoriteToolbarsStore.getState(), toolbar).map(toApiToolbarTool)
  const content: ApiToolbar = { id, name, icon, tools }
  return new File([JSON.stringify(content, null, 2)], fileNameOf(name), { type: 'application/json' })
}

export const exportToolbar = (toolbar: FavoriteToolbarRecord): Promise<void> => saveFile(toolbarFile(toolbar))

export const isToolbarFile = ({ name }: File): boolean => {
  const isOne = name.toLowerCase().endsWith(TOOLBAR_FILE_EXTENSION)
  if (!isOne) messageError(`Please select a ${TOOLBAR_FILE_EXTENSION} file`)
  return isOne
}

const parse = (text: string): unknown => JSON.parse(text)

/** Adds the toolbar of a file. A damaged one adds nothing. */
export async function importToolbar(file: File): Promise<void> {
  let toolbar: ReturnType<typeof buildFavoriteToolbarFromFile>
  try {
    const content = parse(await file.text())
    toolbar = buildFavoriteToolbarFromFile(isPlainObject(content) && content.id ? content : {})
  } catch (failure) {
    return void messageCritical('reading toolbar file', failure)
  }
  if (toolbar.tools.length === 0) return void messageError('Invalid toolbar file format')
  await createFavoriteToolbar(toolbar).catch((failure) => messageCritical('importing toolbar', failure))
}
