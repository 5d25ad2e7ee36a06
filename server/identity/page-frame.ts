import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { html, raw } from 'hono/html'
import { SCALE, SHARED_COLORS, THEME_COLORS } from '@/ui/style/token-table'
import { cleanText } from '../database/json'
import { type Routes, withoutToken } from '../http/call'

const FONT = '/identity/inter.woff2'

type Colors = Readonly<Record<keyof typeof THEME_COLORS.light, string>>

const colors = (theme: Colors, back: keyof Colors, card: keyof Colors, soft: keyof Colors) =>
  `--back: ${theme[back]}; --card: ${theme[card]}; --fore: ${theme['shade-900']}; --soft: ${theme[soft]}; ` +
  `--line: ${theme['shade-400']}; --focus: ${theme['primary-500']}; --bad: ${theme['danger-500']}`

/** As the application looks, in light and dark, in one small file. Nothing moves up when a page says more than the last one. */
const STYLE = `
@font-face { font-family: Inter; src: url("${FONT}") format("woff2"); font-weight: 100 900; font-display: swap }
:root { color-scheme: light dark; ${colors(THEME_COLORS.light, 'back-300', 'back-100', 'shade-500')} }
@media (prefers-color-scheme: dark) { :root { ${colors(THEME_COLORS.dark, 'back-100', 'back-200', 'shade-700')} } }
* { box-sizing: border-box }
body { margin: 0; min-height: 100vh; display: grid; place-items: start center; padding: clamp(16px, 50vh - 280px, 160px) 16px 16px; background: var(--back); color: var(--fore);
  font: 400 ${SCALE['text-base']}/1.4 -apple-system, BlinkMacSystemFont, Inter, Helvetica, Arial, sans-serif; -webkit-font-smoothing: antialiased; overflow-wrap: anywhere }
main { width: min(100%, 360px); padding: 32px; background: var(--card); border-radius: ${SCALE['radius-2xl']}; box-shadow: ${SCALE['shadow-md']} }
h1 { margin: 0 0 4px; font-size: ${SCALE['text-3xl']}; font-weight: 600 }
h2 { margin: 24px 0 4px; font-size: ${SCALE['text-xl']}; font-weight: 600 }
p { margin: 0 0 16px; color: var(--soft) }
label { display: block; margin: 12px 0 4px; font-size: ${SCALE['text-sm']}; font-weight: 500 }
input { width: 100%; height: 40px; padding: 0 12px; font: inherit; font-size: 16px; color: inherit; background: transparent; border: 1px solid var(--line); border-radius: ${SCALE['radius-lg']} }
:focus-visible { outline: 2px solid var(--focus); outline-offset: 1px }
button { width: 100%; height: 40px; margin: 24px 0 16px; font: inherit; font-weight: 600; letter-spacing: 0.01em; color: #fff; background: ${SHARED_COLORS['ink-400']}; border: 0; border-radius: 99px; cursor: pointer }
button:hover { background: color-mix(in srgb, ${SHARED_COLORS['ink-400']}, #000 14%) }
button:active { transform: scale(0.96) }
button:disabled { opacity: 0.5 }
a { color: inherit; text-underline-offset: 2px }
[role=alert] { margin: 12px 0 0; color: var(--bad) }
.names { display: grid; grid-template-columns: 1fr 1fr; gap: 0 12px }
.end { margin: 0; text-align: center }
.end a { display: inline-block; padding: 6px 4px }
@media (pointer: coarse) { .end a { padding: 12px 8px } }
.brand { display: flex; align-items: center; gap: 8px; margin-bottom: 24px; font-weight: 600; text-decoration: none }
`

/**
 * For a moment, nothing seems to happen: whoever presses again would send a form that is over by then. Whoever comes back to
 * it finds the page as they left it, and may send it again at once.
 */
const SCRIPT = `onsubmit = ({ target }) => {
  const button = target.querySelector('button')
  const enable = () => { button.disabled = false }
  button.disabled = true
  setTimeout(enable, 5000)
  onpageshow = enable
}`
const SCRIPT_HASH = createHash('sha256').update(SCRIPT).digest('base64')

/** Signing in and out leads back to the page, which may be served elsewhere. */
export const pageHeaders = (pageOrigins: readonly string[] = []) => ({
  'Content-Security-Policy': `default-src 'none'; script-src 'sha256-${SCRIPT_HASH}'; style-src 'unsafe-inline'; font-src 'self'; img-src data:; form-action ${["'self'", 'com-quillory:', ...pageOrigins].join(' ')}; frame-ancestors 'none'; base-uri 'none'`,
  'Referrer-Policy': 'no-referrer',
  'Cache-Control': 'no-store',
})

type Markup = ReturnType<typeof html>

const sign = (back: string) =>
  `<path d="M6.3.2 0 6l6.3 5.8C5.05 10.1 4.4 8.1 4.4 6S5.05 1.9 6.3.2Z" fill="#74d688" />` +
  `<path d="M8.3 2.7 13 6l-4.7 3.3C7.65 8.3 7.3 7.2 7.3 6s.35-2.3 1-3.3Z" fill="${back}" />`

/** The application's own, so that its tab can be told from others while somebody signs in */
const TAB_ICON = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-1 -1.5 15 15">${sign('#5e7ed4')}</svg>`

/** The frame of the server's few pages of its own */
export const pageFrame = (title: string, content: Markup) => html`<!doctype html>
  <html lang="en">
    <head>
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <link rel="icon" href="data:image/svg+xml,${encodeURIComponent(TAB_ICON)}" />
      <title>${title} – Quillory PDF</title>
      <style>
        ${raw(STYLE)}
      </style>
    </head>
    <body>
      <main>
        <a class="brand" href="/">
          <svg width="18" viewBox="0 0 13 12" aria-hidden="true">${raw(sign('currentColor'))}</svg>
          Quillory PDF
        </a>
        ${content}
      </main>
      <script>${raw(SCRIPT)}</script>
    </body>
  </html>`

export async function answerPage(title: string, content: Markup, status = 200): Promise<Response> {
  const headers = { ...pageHeaders(), 'Content-Type': 'text/html; charset=utf-8' }
  return new Response(String(await pageFrame(title, content)), { status, headers })
}

export type FormValues = Readonly<Record<string, string>>

export async function readForm(request: Pick<Request, 'text'>): Promise<FormValues> {
  const fields = new URLSearchParams((await request.text()).slice(0, 10_000))
  return Object.fromEntries([...fields].map(([name, text]) => [name, cleanText(text)]))
}

export const field = (name: string, label: string, type: string, complete: string, values?: FormValues) => html`<div>
  <label for="${name}">${label}</label>
  <input
    id="${name}"
    name="${name}"
    type="${type}"
    autocomplete="${complete}"
    value="${type === 'password' ? '' : (values?.[name] ?? '')}"
    maxlength="${type === 'password' ? '200' : '254'}"
    required
  />
</div>`

export const failureLine = (failure: string | undefined) => (failure ? html`<p role="alert">${failure}</p>` : '')

export const fontRoutes: Routes = {
  [`GET ${FONT}`]: withoutToken(async ({ settings }) => {
    const headers = { 'Content-Type': 'font/woff2', 'Cache-Control': 'public, max-age=604800' }
    return new Response(new Uint8Array(await readFile(settings.fontFile)), { headers })
  }),
}
