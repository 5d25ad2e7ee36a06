import { NetworkRequestError, UnexpectedError } from '../errors'
import { newUuid } from '../values/ids'

/** A server announces itself with this type once it listens. */
const RPC_READY_TYPE = '__READY__'

/** A `payload` makes a message a request: so two opposite services of one name can share a channel. */
interface RpcRequest {
  id: string
  source: string
  type: string
  payload: unknown[]
}

interface RpcResponse {
  id: string
  source: string
  type: string
  result?: unknown
  error?: unknown
}

interface RpcReady {
  source: string
  type: typeof RPC_READY_TYPE
}

type RpcMessage = RpcRequest | RpcResponse | RpcReady
type PostOptions = StructuredSerializeOptions
type Debug = boolean | 'info'

/** A worker, a message port or a worker's own scope. */
export interface RpcEndpoint {
  postMessage(message: unknown, options?: PostOptions): void
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void
  removeEventListener(type: 'message', listener: (event: MessageEvent) => void): void
}

// biome-ignore lint/suspicious/noExplicitAny: a service's methods take whatever they declare; the client checks its callers.
type Method = (...args: any[]) => unknown
/** `withOptions` answers with the result and how to post it, which is how buffers are handed over instead of copied. */
export interface MethodWithOptions<Args extends unknown[] = never[], R = unknown> {
  withOptions(...args: Args): [R, PostOptions] | Promise<[R, PostOptions]>
}
export type RpcMethods<Names extends PropertyKey = string> = Record<Names, Method | MethodWithOptions>

/** What a client offers for the methods that its service declares. */
export type RpcClient<Methods> = {
  [Name in keyof Methods]: Methods[Name] extends (...args: infer Args) => infer R
    ? RemoteMethod<Args, Awaited<R>>
    : Methods[Name] extends MethodWithOptions<infer Args, infer R>
      ? RemoteMethod<Args, R>
      : never
} & { load(): Promise<RpcEndpoint> }

interface RemoteMethod<Args extends unknown[], R> {
  (...args: Args): Promise<R>
  withOptions(args: Args, transfer: Transferable[]): Promise<R>
}

function isRpcMessageFor(data: unknown, serviceName: string): data is RpcMessage {
  return typeof data === 'object' && data !== null && 'source' in data && data.source === serviceName
}

function rpcMessageListener(handler: (message: RpcMessage) => void, serviceName: string) {
  return (event: MessageEvent) => {
    if (isRpcMessageFor(event.data, serviceName)) handler(event.data)
  }
}

function toRpcError(value: unknown): Error {
  return value instanceof Error ? value : new UnexpectedError('Unknown error').withCause(value)
}

function errorMessageOf(value: unknown): string {
  return value instanceof Error ? value.message : String(value)
}

function logger(serviceName: string, debug: Debug) {
  return {
    info: (...details: unknown[]) => debug === 'info' && console.info(`[${serviceName}]`, ...details),
    error: (...details: unknown[]) => debug && console.error(`[${serviceName}]`, ...details),
  }
}

export interface ServerOptions {
  debug?: Debug
  onRequest?(request: RpcRequest): void
  /** Turns what a method threw into what the caller receives. */
  onError?(error: unknown): unknown
  interface?: RpcEndpoint
}

/** Serves the methods under the service's name; returns the function that stops it. */
export function serveWorkerRpc<Methods extends RpcMethods<keyof Methods>>(
  methods: Methods,
  serviceName: string,
  {
    debug = false,
    onRequest,
    onError = toRpcError,
    interface: endpoint = globalThis as unknown as RpcEndpoint,
  }: ServerOptions = {},
): () => void {
  const log = logger(serviceName, debug)

  async function call({ type, payload }: RpcRequest): Promise<[unknown, PostOptions?]> {
    const method = Object.hasOwn(methods, type) ? methods[type as keyof Methods] : undefined
    if (!method) throw new UnexpectedError('Impossible: action not found').withData({ type })
    return typeof method === 'function' ? [await method(...payload)] : method.withOptions(...(payload as never[]))
  }

  async function answer(request: RpcRequest): Promise<[RpcResponse, PostOptions?]> {
    const { id, type, source } = request
    try {
      onRequest?.(request)
      const [result, options] = await call(request)
      return [{ id, result, type, source }, options]
    } catch (failure) {
      const error = mapError(failure)
      log.error('error', type, error)
      return [{ id, error, type, source }]
    }
  }

  function mapError(failure: unknown): unknown {
    try {
      return onError(failure)
    } catch (mapping) {
      const message = `Mapping a worker error failed (${errorMessageOf(mapping)}); the original error is the cause`
      return new UnexpectedError(message).withCause(failure).toJson()
    }
  }

  function post(response: RpcResponse, options?: PostOptions) {
    try {
      endpoint.postMessage(response, options)
    } catch (failure) {
      const { id, type, source } = response
      const error = new UnexpectedError('Failed to post worker response')
        .withCause(failure)
        .withData({ type: String(type) })
      try {
        endpoint.postMessage({ id, error: error.toJson(), type, source })
      } catch (secondFailure) {
        console.error(`[${serviceName}]`, 'lost response', type, secondFailure)
      }
    }
  }

  const listener = rpcMessageListener(async (message) => {
    if (!('payload' in message)) return
    log.info('request', message)
    post(...(await answer(message)))
  }, serviceName)

  endpoint.addEventListener('message', listener)
  endpoint.postMessage({ type: RPC_READY_TYPE, source: serviceName } satisfies RpcReady)
  return () => endpoint.removeEventListener('message', listener)
}

/** Calls back for each message of the service that is no request, until the callback returns true. */
type Subscribe = (endpoint: RpcEndpoint, callback: (message: RpcResponse | RpcReady) => unknown) => () => void
type RawCall = (endpoint: RpcEndpoint, type: string, args: unknown[], transfer?: Transferable[]) => Promise<unknown>

/** A call that is on its way. */
export interface SentCall {
  readonly type: string
  readonly args: readonly unknown[]
  /** Ends the call from this side, for a server that never will. */
  reject(failure: unknown): void
}

export interface ClientOptions {
  debug?: Debug
  /** Hears of each call before it is sent, and may refuse it by throwing. What it returns runs when the call has ended. */
  onCall?(call: SentCall): () => void
  /** Turns the received failure into what the call rejects with. */
  onError?(error: unknown): unknown
}

/**
 * A client whose every property but `load` is a remote method, `then` included: never return one from an
 * asynchronous function, for the promise would call it.
 */
export function createRpcClient<Methods>(
  connect: (subscribe: Subscribe, call: RawCall) => RpcEndpoint | Promise<RpcEndpoint>,
  serviceName: string,
  { debug = false, onError, onCall }: ClientOptions = {},
): RpcClient<Methods> {
  const log = logger(serviceName, debug)

  const subscribe: Subscribe = (endpoint, callback) => {
    const listener = rpcMessageListener((message) => {
      if (!('payload' in message) && callback(message) === true) remove()
    }, serviceName)
    const remove = () => endpoint.removeEventListener('message', listener)
    endpoint.addEventListener('message', listener)
    return remove
  }

  const rawCall: RawCall = (endpoint, type, args, transfer) => {
    let hasEnded: (() => void) | undefined
    return new Promise((resolve, reject) => {
      const id = newUuid()
      const end = (failure: unknown) => {
        unsubscribe()
        reject(failure)
      }
      hasEnded = onCall?.({ type, args, reject: (failure) => end(failure) })
      const unsubscribe = subscribe(endpoint, (message) => {
        if (!('id' in message) || message.id !== id) return false
        if ('error' in message) {
          log.error('error', type, message.error)
          reject(onError?.(message.error) ?? message.error)
        } else {
          log.info('response', message)
          resolve(message.result)
        }
        return true
      })
      try {
        const request: RpcRequest = { id, source: serviceName, payload: args, type }
        endpoint.postMessage(request, transfer && { transfer })
      } catch (failure) {
        end(new UnexpectedError(`Failed to send "${type}" to the worker`).withCause(failure))
      }
    }).finally(() => hasEnded?.())
  }

  const load = async () => connect(subscribe, rawCall)
  const remoteMethods = new Map<string, RemoteMethod<unknown[], unknown>>()

  function remoteMethod(name: string) {
    let method = remoteMethods.get(name)
    if (!method) {
      const send = async (args: unknown[], transfer?: Transferable[]) => rawCall(await load(), name, args, transfer)
      method = Object.assign((...args: unknown[]) => send(args), { withOptions: send })
      Object.defineProperty(method, 'name', { value: name })
      remoteMethods.set(name, method)
    }
    return method
  }

  return new Proxy({} as RpcClient<Methods>, {
    get: (_target, name) => (name === 'load' ? load : remoteMethod(String(name))),
  })
}

export interface WorkerClientOptions extends ClientOptions {
  /** Runs when the worker has announced itself, before any queued call is sent. */
  onReady?(worker: Worker, call: RawCall): Promise<unknown>
}

/** A client of a worker, which a factory may start at the first call. */
export function createWorkerClient<Methods>(
  workerOrFactory: Worker | (() => Worker),
  serviceName: string,
  { onReady, ...options }: WorkerClientOptions = {},
): RpcClient<Methods> {
  const log = logger(serviceName, options.debug ?? false)
  let current: { worker: Worker; ready: Promise<Worker> } | undefined

  const waitUntilReady = (worker: Worker, subscribe: Subscribe, call: RawCall) =>
    new Promise<Worker>((resolve, reject) => {
      worker.addEventListener('error', (event) => {
        const error = new UnexpectedError(`Worker "${serviceName}" failed to load`)
        // A fault in its code has a message. Without one, the code has never come.
        reject(error.withCause(event.message ? (event.error ?? event) : new NetworkRequestError('WORKER')))
      })
      subscribe(worker, (message) => {
        if (message.type !== RPC_READY_TYPE) return false
        if (options.debug === 'info') console.info(`[${serviceName}] READY`)
        Promise.resolve()
          .then(() => onReady?.(worker, call))
          .then(
            () => resolve(worker),
            (failure) => {
              log.error('not ready', failure)
              reject(new UnexpectedError('Worker onReady handler failed').withCause(failure))
            },
          )
        return true
      })
    })

  return createRpcClient<Methods>(
    (subscribe, call) => {
      const worker = typeof workerOrFactory === 'function' ? workerOrFactory() : workerOrFactory
      if (current?.worker !== worker) current = { worker, ready: waitUntilReady(worker, subscribe, call) }
      return current.ready
    },
    serviceName,
    options,
  )
}

/** Puts local versions of some methods in front of a client's. */
export function withRpcOverrides<Client extends object, Overrides extends object>(
  client: Client,
  overrides: Overrides,
): Omit<Client, keyof Overrides> & Overrides {
  return new Proxy({} as Omit<Client, keyof Overrides> & Overrides, {
    get: (_target, name) => Reflect.get(overrides, name) || Reflect.get(client, name),
  })
}
