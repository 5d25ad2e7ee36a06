/** What the message is about, if it may have to be taken back */
type ShowError = (message: string, about?: string) => void
type ForgetError = (about: string) => void

let showError: ShowError = (message) => console.error(message)
let forgetError: ForgetError = () => {}

/** Called by the toasts, which stand above all who have something to tell. */
export function setErrorDisplay(show: ShowError, forget: ForgetError = () => {}): void {
  showError = show
  forgetError = forget
}

/** Shows an error message, in place of an earlier one about the same thing; for modules that stand below the toasts. */
export const tellUser: ShowError = (...told) => showError(...told)

/** The same thing has worked since. */
export function tellSuccess(about: string): void {
  forgetError(about)
}
