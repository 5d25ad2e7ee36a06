/** Dialogs that the main shell shows for every screen. */
export interface AppDialogs {
  openShareModal(documentId: string, view: 'invite' | 'users'): void
}

let dialogs: AppDialogs | undefined

/** The shell stands above the screens, so it brings its dialogs here. */
export function setAppDialogs(installed: AppDialogs | undefined): void {
  dialogs = installed
}

/** Nothing outside the main shell. */
export const getAppDialogs = (): AppDialogs | undefined => dialogs
