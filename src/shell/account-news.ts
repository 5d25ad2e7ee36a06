import { requireProfileAction } from '@/account/profile'
import { dispatch } from '@/core/store/access'
import type { ServerToolbar } from '@/services/toolbars'
import { hubSubscriber, onHubConnectionStart } from '@/sync/live-hub'

interface News {
  readonly payload: ServerToolbar & { readonly actionPerformed: string }
}

/** Only a document has toolbars, so their code comes with the first that there is to tell. */
const toolbars = () => import('@/canvas/toolbox/toolbar-sync')

const ANSWERS: Readonly<Record<string, ((toolbar: ServerToolbar) => unknown) | undefined>> = {
  ProfileChanged: () => dispatch(requireProfileAction()),
  AvatarUpdated: () => dispatch(requireProfileAction()),
  ToolbarSaved: async (toolbar) => (await toolbars()).onToolbarSaved(toolbar),
  ToolbarDeleted: async (toolbar) => (await toolbars()).onToolbarDeleted(toolbar),
  ToolbarSaveFailed: async () => (await toolbars()).onToolbarChangeFailed(),
  ToolbarDeleteFailed: async () => (await toolbars()).onToolbarChangeFailed(),
}

const run = (work: () => unknown) =>
  Promise.resolve()
    .then(work)
    .catch((failure) => console.warn('News of the account were not answered', failure))

/** What the user does to their account and toolbars on other devices */
export function listenToAccount(): () => void {
  const stopNews = hubSubscriber<News>('ReceiveSelf')(({ payload: { actionPerformed, ...toolbar } }) => {
    void run(() => ANSWERS[actionPerformed]?.(toolbar))
  })
  const stopStarts = onHubConnectionStart(() => void run(async () => (await toolbars()).onToolbarsConnected()))
  return () => {
    stopNews()
    stopStarts()
  }
}
