import type { HttpBindings } from '@hono/node-server'
import { type Context, Hono } from 'hono'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { html } from 'hono/html'
import { errors, type Provider } from 'oidc-provider'
import type { Database } from '../database/database'
import { clientAddress } from '../http/client-address'
import { ApiFailure } from '../http/failures'
import { createLimit } from '../http/limits'
import type { Settings } from '../settings'
import { checkNewPassword, failureText, isEmail, register, requirePassword } from './accounts'
import { mailConfirmation } from './email-confirmation'
import { type FormValues, failureLine, field, pageFrame, pageHeaders, readForm } from './page-frame'

interface FormState {
  readonly values?: FormValues
  readonly failure?: string
}

const signInPage = (uid: string, { values, failure }: FormState) =>
  pageFrame(
    'Sign in',
    html`<h1>Sign in</h1>
      <p>Your documents, on every device.</p>
      <form method="post" action="/identity/sign-in/${uid}">
        ${field('email', 'E-mail address', 'email', 'username', values)}
        ${field('password', 'Password', 'password', 'current-password', values)} ${failureLine(failure)}
        <button>Sign in</button>
      </form>
      <p class="end"><a href="/identity/password">Forgot your password?</a></p>
      <p class="end">New here? <a href="/identity/sign-in/${uid}?register">Create an account</a></p>
      <p class="end"><a href="/">Go on without an account</a></p>`,
  )

const registerPage = (uid: string, { values, failure }: FormState) =>
  pageFrame(
    'Create an account',
    html`<h1>Create an account</h1>
      <p>Keep your documents safe, share them, and work on them together.</p>
      <form method="post" action="/identity/sign-in/${uid}?register">
        <div class="names">
          ${field('firstName', 'First name', 'text', 'given-name', values)}
          ${field('lastName', 'Last name', 'text', 'family-name', values)}
        </div>
        ${field('email', 'E-mail address', 'email', 'email', values)}
        ${field('password', 'Password', 'password', 'new-password', values)} ${failureLine(failure)}
        <button>Create account</button>
      </form>
      <p class="end">You have one already? <a href="/identity/sign-in/${uid}?known">Sign in</a></p>
      <p class="end"><a href="/">Go on without an account</a></p>`,
  )

const EXPIRED = pageFrame(
  'Sign in',
  html`<h1>This page has expired</h1>
    <p>Please start signing in again.</p>
    <p class="end"><a href="/">Back to Quillory PDF</a></p>`,
)

const MAX_NAME = 100

function checkRegistration({ email = '', password = '', firstName = '', lastName = '' }: Record<string, string>) {
  if (!firstName.trim() || !lastName.trim()) throw new ApiFailure(400, { errorMessage: 'Please enter your name.' })
  if (!isEmail(email)) throw new ApiFailure(400, { errorMessage: 'Please enter a valid e-mail address.' })
  checkNewPassword(password)
  const name = (text: string) => text.trim().slice(0, MAX_NAME)
  return { email, password, firstName: name(firstName), lastName: name(lastName) }
}

const REFUSED = 'refused_form'

/**
 * What was wrong with a form is told by the page that is fetched next: an answer to the form itself would be sent again by
 * whoever goes back there.
 */
function keepRefused(context: Context, { values = {}, failure }: FormState): void {
  const { password: _secret, ...shown } = values
  const short = Object.fromEntries(Object.entries(shown).map(([name, text]) => [name, text.slice(0, 254)]))
  const options = { path: context.req.path, httpOnly: true, sameSite: 'Lax', maxAge: 60 } as const
  setCookie(context, REFUSED, JSON.stringify({ values: short, failure }), options)
}

function takeRefused(context: Context): FormState {
  const kept = getCookie(context, REFUSED)
  if (!kept) return {}
  deleteCookie(context, REFUSED, { path: context.req.path })
  try {
    return JSON.parse(kept) as FormState
  } catch {
    return {}
  }
}

/** Where people say who they are; the address holds the id of the sign-in that waits for it. */
export function createSignInPages(db: Database, settings: Settings, provider: Provider) {
  const registrations = createLimit(100, 3600)
  const pages = new Hono<{ Bindings: HttpBindings }>()

  async function identify(form: Record<string, string>, isNew: boolean, address: string): Promise<string> {
    if (!isNew) return requirePassword(db, form.email ?? '', form.password ?? '', address)
    registrations.take(address)
    const person = checkRegistration(form)
    try {
      const userId = await register(db, person, address)
      await mailConfirmation({ db, settings }, userId, person.email, 'registered')
      return userId
    } catch (failure) {
      // Whoever pressed the button twice has an account by now.
      return requirePassword(db, person.email, person.password, address).catch(() => Promise.reject(failure))
    }
  }

  pages.all('/:uid', async (context) => {
    const { incoming, outgoing } = context.env
    const { uid } = context.req.param()
    const answer = (page: ReturnType<typeof pageFrame>, status: 200 | 400 = 200) =>
      context.html(page, status, pageHeaders(settings.pageOrigins))
    // Whoever goes back to here after signing in wants no other form.
    const endExpired = () => (context.req.method === 'GET' ? context.redirect('/', 303) : answer(EXPIRED, 400))
    try {
      const details = await provider.interactionDetails(incoming, outgoing)
      if (details.uid !== uid) return endExpired()
      const isNew =
        context.req.query('register') !== undefined ||
        (context.req.method === 'GET' &&
          context.req.query('known') === undefined &&
          String(details.params.acr_values ?? '')
            .split(' ')
            .includes('register:register'))
      const page = isNew ? registerPage : signInPage
      if (context.req.method !== 'POST') return answer(page(uid, takeRefused(context)))

      const form = await readForm(context.req)
      const values = { ...form, email: form.email?.trim() ?? '' }
      try {
        const accountId = await identify(values, isNew, clientAddress(incoming, settings))
        const next = await provider.interactionResult(incoming, outgoing, { login: { accountId, remember: true } })
        return context.redirect(next, 303)
      } catch (failure) {
        keepRefused(context, { values, failure: failureText(failure) })
        return context.redirect(`/identity/sign-in/${uid}?${isNew ? 'register' : 'known'}`, 303)
      }
    } catch (failure) {
      if (failure instanceof errors.SessionNotFound) return endExpired()
      throw failure
    }
  })
  return pages
}
