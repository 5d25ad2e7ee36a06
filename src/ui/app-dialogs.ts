import { useEffect } from 'react'

/** A page of an outside service, shown over the screen */
export interface IntegrationPage {
  readonly dialogId: string
  /** Below the platform's address */
  readonly path: string
  readonly title?: string
  /** What it works on */
  readonly payload: Readonly<Record<string, string>>
}

/** What the main shell does for every screen. */
export interface AppDialogs {
  openShareModal(documentId: string, view: 'invite' | 'users'): void
  /** For screens that are too small to have it in their header */
  openMemberList(documentId: string): void
  openIntegrationPage(page: IntegrationPage): void
  /** Begins a template of the user's own with this page. */
  makeTemplateOfPage(page: { readonly documentId: string; readonly pageId: string }): Promise<void>
  /** Leaves files that are dropped to an input that waits for them. Each true wants its false. */
  setFileDropperDisabled(isDisabled: boolean): void
}

/** What the shell has brought so far */
type Installed = { [Name in keyof AppDialogs]?: AppDialogs[Name] | undefined }

let dialogs: Installed = {}

/** The shell stands above the screens, so it brings its dialogs here, each from where it is. */
export function setAppDialogs(installed: Installed): void {
  dialogs = { ...dialogs, ...installed }
}

/** Empty outside the main shell. */
export const getAppDialogs = (): Installed => dialogs

/** While it is on, files are dropped on whoever waits for them, and nowhere else. */
export function useOwnFileDrop(isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return
    const { setFileDropperDisabled } = getAppDialogs()
    setFileDropperDisabled?.(true)
    return () => setFileDropperDisabled?.(false)
  }, [isOn])
}
