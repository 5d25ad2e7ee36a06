import { requireProfileAction } from '@/account/profile'
import { onSettingsChanged, refreshUserSettings } from '@/account/settings-changes'
import { dispatch } from '@/core/store/access'
import { changePerson } from '@/documents/store/documents-slice'
import type { ServerToolbar } from '@/services/toolbars'
import { hubSubscriber, onHubConnectionStart } from '@/sync/live-hub'

type Answer = (news: never) => unknown

interface News {
  readonly payload: { readonly actionPerformed: string }
}

/** Only a document has toolbars, so their code comes with the first that there is to tell. */
const toolbars = () => import('@/canvas/toolbox/toolbar-sync')

const ANSWERS: Readonly<Record<string, Answer | undefined>> = {
  ProfileChanged: () => dispatch(requireProfileAction()),
  SettingsChanged: onSettingsChanged,
  AvatarUpdated: () => dispatch(requireProfileAction()),
  PersonChanged: changePerson,
  ToolbarSaved: async (toolbar: ServerToolbar) => (await toolbars()).onToolbarSaved(toolbar),
  ToolbarDeleted: async (toolbar: ServerToolbar) => (await toolbars()).onToolbarDeleted(toolbar),
  ToolbarSaveFailed: async () => (await toolbars()).onToolbarChangeFailed(),
  ToolbarDeleteFailed: async () => (await toolbars()).onToolbarChangeFailed(),
}

const run = (work: () => unknown) =>
  Promise.resolve()
    .then(work)
    .catch((failure) => console.warn('News of the account were not answered', failure))

/** What the user does to their account and toolbars on other devices, and what colleagues are called */
export function listenToAccount(): () => void {
  const stopNews = hubSubscriber<News>('ReceiveSelf')(({ payload: { actionPerformed, ...news } }) => {
    void run(() => ANSWERS[actionPerformed]?.(news as never))
  })
  const catchUp = () => {
    void run(async () => (await toolbars()).onToolbarsConnected())
    // Settings, too: what was changed here meanwhile is sent with them.
    void run(refreshUserSettings)
  }
  const stopStarts = onHubConnectionStart(catchUp)
  // The live connection may have borne with a short break, in which something was changed here.
  globalThis.addEventListener?.('online', catchUp)
  return () => {
    stopNews()
    stopStarts()
    globalThis.removeEventListener?.('online', catchUp)
  }
}
