import { until } from './until.mjs'

/** What a user does, by the names that the page shows, in whichever browser the driver has started */
export function drivenPage(driver) {
  /** The function runs in the page; what it takes and gives is JSON. */
  const run = async (work, ...given) => {
    const text = await driver.run(`(async () => JSON.stringify(await (${work})(...${JSON.stringify(given)})))()`)
    return text && JSON.parse(text)
  }

  const lookFor = (wanted) => {
    const nameOf = (element) => element.ariaLabel ?? element.labels?.[0]?.textContent ?? element.textContent ?? ''
    for (const element of document.querySelectorAll('button, a, input, [role]')) {
      if (nameOf(element).trim() !== wanted) continue
      const { x, y, width, height } = element.getBoundingClientRect()
      const middle = [x + width / 2, y + height / 2]
      // What is under something else can't be pressed yet.
      if (element.contains(document.elementFromPoint(...middle))) return middle
    }
  }
  /** The middle of what has this name, once it stands still */
  const find = (name) => {
    let last
    return until(`"${name}"`, async () => {
      const before = last
      last = await run(lookFor, name)
      return last && String(last) === String(before) && last
    })
  }
  const press = async (name, button) => driver.drag([await find(name)], button)
  const shows = (selector) => until(selector, () => run((wanted) => !!document.querySelector(wanted), selector))

  return {
    ...driver,
    run,
    find,
    press,
    shows,
    async write(field, text) {
      await press(field)
      // WebKit's driver has no keyboard with capital letters.
      await run((written) => document.execCommand('insertText', false, written), text)
    },
    /** Hands a PDF to the page, as its own button would. */
    async give(fileName, pdf) {
      const choose = (name, text) => {
        const data = new DataTransfer()
        data.items.add(new File([text], name, { type: 'application/pdf' }))
        const input = document.querySelector('input[type=file]')
        input.files = data.files
        input.dispatchEvent(new Event('change', { bubbles: true }))
      }
      await shows('input[type=file]')
      await run(choose, fileName, pdf)
    },
    /** The file that a press on this button hands to the browser, which would save each in its own way */
    async download(name) {
      await run(() => {
        const keep = (event) => {
          if (!event.target.download) return
          event.preventDefault()
          removeEventListener('click', keep)
          globalThis.downloaded = fetch(event.target.href).then((file) => file.bytes())
        }
        addEventListener('click', keep)
      })
      await press(name)
      const bytes = await until('the file', () => run(async () => (await globalThis.downloaded)?.toBase64()))
      return Buffer.from(bytes, 'base64')
    },
  }
}
