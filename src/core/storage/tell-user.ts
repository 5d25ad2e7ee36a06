let showError: (message: string) => unknown = (message) => console.error(message)

/** Called by the toasts, which stand above all who have something to tell. */
export function setErrorDisplay(show: (message: string) => unknown): void {
  showError = show
}

/** Shows an error message; for modules that stand below the toasts. */
export function tellUser(message: string): void {
  showError(message)
}
