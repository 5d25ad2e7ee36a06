import type { Readable } from 'node:stream'
import type { HttpBindings } from '@hono/node-server'
import type { Context, Hono } from 'hono'
import { NoResultError } from 'kysely'
import { requireAccess } from '../access/access'
import { isUnstorable } from '../database/database'
import { hasDatabaseNoRoom } from '../database/postgres'
import type { Call, Caller, Route, Routes, Services } from './call'
import { clientAddress } from './client-address'
import { ApiFailure, forbidden, invalid, isNoRoom, notFound } from './failures'
import { forgetBody } from './large-bodies'
import { answerJson } from './long-answers'

type Bindings = { Bindings: HttpBindings }

/** Ids, tokens and names alike: nothing else is ever put into an address. */
const SEGMENT = /^[\w.|~:-]{1,400}$/

/** "/documents/deleted" stands before "/documents/:documentId". */
function compareKeys(a: string, b: string): number {
  const order = (key: string) => key.replace(/:\w+/g, '\uffff')
  return order(a) < order(b) ? -1 : 1
}

async function answerRoute(route: Route, call: Call, readCaller: () => Promise<Caller | null>): Promise<unknown> {
  if (route.who === 'unasked') return route.run(call)
  const caller = await readCaller()
  if (route.who === 'everybody') return route.run({ ...call, caller })
  if (!caller) throw new ApiFailure(401)
  if (route.who === 'account') return route.run({ ...call, caller })
  if (route.who === 'named') {
    if (caller.isAnonymous) throw forbidden()
    return route.run({ ...call, caller })
  }
  const { who } = route
  const ask = () => requireAccess(call.db, call.params.documentId ?? '', caller.id, who)
  try {
    return await route.run({ ...call, caller, access: await ask() })
  } catch (failure) {
    // Document or right may have gone while the call was under way.
    if (failure instanceof NoResultError) await ask()
    throw failure
  }
}

function toResponse(result: unknown): Response {
  if (result instanceof Response) return result
  if (result === undefined) return new Response(null, { status: 204 })
  return answerJson(JSON.stringify(result))
}

function describeFailure(failure: unknown, incoming: Readable): Response {
  if (failure instanceof ApiFailure) return failure.toResponse()
  // Whoever called has gone before the end of the body, and hears no answer.
  if (failure === incoming.errored) return invalid('The request is incomplete.').toResponse()
  // Sent again, it would fail again.
  if (isUnstorable(failure)) return invalid('The request holds what can’t be kept.').toResponse()
  if (isNoRoom(failure) || hasDatabaseNoRoom()) {
    console.error('The disk is full:', (failure as Error).message)
    const errorMessage = 'The server has no room left. Tell whoever runs it.'
    return new ApiFailure(507, { errorMessage }).toResponse()
  }
  // What went wrong inside is nobody else's business.
  console.error(failure)
  return Response.json({ errors: [] }, { status: 500 })
}

/** Answers the calls of the route tables. */
export function addRoutes(app: Hono<Bindings>, routes: Routes, services: Services): void {
  const answer = (route: Route) => async (context: Context<Bindings>) => {
    let response: Response
    try {
      const params = context.req.param() as Record<string, string>
      if (!Object.values(params).every((param) => SEGMENT.test(param))) throw notFound()
      const call = {
        ...services,
        request: context.req.raw,
        incoming: context.env.incoming,
        params,
        query: new URL(context.req.url).searchParams,
        address: clientAddress(context.env.incoming, services.settings),
      }
      response = toResponse(
        await answerRoute(route, call, () => services.tokens.read(context.req.header('Authorization') ?? null)),
      )
    } catch (failure) {
      response = describeFailure(failure, context.env.incoming)
    } finally {
      forgetBody(context.req.raw)
    }
    const correlation = context.req.header('X-CorrelationId')
    if (correlation) response.headers.set('X-CorrelationId', correlation)
    if (!response.headers.has('Cache-Control')) response.headers.set('Cache-Control', 'no-store')
    return response
  }
  const rows = Object.entries(routes)
    .sort(([a], [b]) => compareKeys(a, b))
    .map(([key, route]) => ({ method: key.split(' ')[0] ?? '', path: key.split(' ')[1] ?? '', run: answer(route) }))
  // The router asks the rows of GET for a HEAD, so that one's own rows stand among them, before all others.
  for (const { path, run } of rows.filter(({ method }) => method === 'HEAD')) {
    app.get(path, (context, next) => (context.req.method === 'HEAD' ? run(context) : next()))
  }
  for (const { method, path, run } of rows) if (method !== 'HEAD') app.on(method, path, run)
}
