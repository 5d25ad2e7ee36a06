/** Opens the system's file chooser; must be called while the user presses something. Nothing for a chooser that is closed. */
export function chooseFile(accept: string): Promise<File | undefined> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, hidden: true })
  // One that stands nowhere may be forgotten in Safari while its chooser is open: nobody would hear what was chosen.
  document.body.append(input)
  return new Promise<File | undefined>((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.[0]))
    input.addEventListener('cancel', () => resolve(undefined))
    input.click()
  }).finally(() => input.remove())
}
