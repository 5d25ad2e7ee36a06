import { type ChildProcess, execFile, execFileSync, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { platform } from 'node:process'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'
import pg from 'pg'
import { keepSecret, makePrivate, newSecret } from '../identity/secrets'
import { callOf } from './postgres-programs'

const run = promisify(execFile)

/** It says so while it repairs its files after a crash, ends, or has too many guests. */
const NOT_NOW = new Set(['57P03', '53300'])

/** Something else may have its port by now, and never answer. */
const PATIENCE = 5_000

/** Its port opens long before it answers questions. */
async function stateOf(url: string): Promise<'ready' | 'busy' | 'gone'> {
  const client = new pg.Client({ connectionString: url, connectionTimeoutMillis: PATIENCE })
  client.on('error', () => undefined)
  try {
    await client.connect()
    await client.end()
    return 'ready'
  } catch (failure) {
    return NOT_NOW.has((failure as { code?: string }).code ?? '') ? 'busy' : 'gone'
  }
}

export const freePort = () =>
  new Promise<number>((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const address = server.address()
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0))
    })
  })

export interface OwnDatabase {
  readonly url: string
  stop(): Promise<void>
}

/** Another one that is still ending holds its lock for a moment, and somebody may have taken the port. */
const MOST_STARTS = 100
/** Who waits longer wants to know what for. */
const TELL_EVERY = 5_000

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null
const lastNews = (log: string) => /.*(?:LOG|FATAL): +(.+)/s.exec(log)?.[1]?.split('\n')[0] ?? 'it is starting or ending'

/** Its later words would tell people to put back a backup, though nothing is lost. */
const NO_ROOM = 'No space left on device'
let isOutOfRoom = false
/** Whether it can't start for lack of room: callers hear only that nobody is there. */
export const hasDatabaseNoRoom = () => isOutOfRoom

/** However the parent ends, its end of the pipe closes. Only the database itself keeps the other one, for its log. */
const ENDS_WITH_PARENT = '"$0" "$@" & exec 2>&-; cat > /dev/null; kill -INT $!; wait; rm -rf "$THROWAWAY"'

interface DatabaseOptions {
  /** For tests, whose data nobody misses */
  readonly isThrowaway?: boolean
}

/** A database's files */
interface Files extends DatabaseOptions {
  readonly folder: string
  readonly data: string
  /** Written by the one that runs: its process and its port */
  readonly note: string
  readonly password: string
}

async function makeFiles(folder: string, data: string, passwordFile: string, options: DatabaseOptions): Promise<void> {
  const unfinished = `${data}.new-${randomBytes(6).toString('hex')}`
  const access = ['-U', 'quillory', `--pwfile=${passwordFile}`, '--auth=scram-sha-256']
  const kind = ['--encoding=UTF8', '--locale=C', ...(options.isThrowaway ? ['--no-sync'] : [])]
  const call = callOf('initdb', folder, ['-D', unfinished, ...access, ...kind])
  await run(call.program, call.args, call.options)
  renameSync(unfinished, data)
}

/** The files of the database in this folder; at the first start, they are made. */
async function prepareFiles(folder: string, options: DatabaseOptions): Promise<Files> {
  const [data, passwordFile] = [join(folder, 'database'), join(folder, 'database-password')]
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const password = keepSecret(passwordFile, newSecret).toString()
  const isMade = () => existsSync(join(data, 'PG_VERSION'))
  if (!isMade()) {
    await makeFiles(folder, data, passwordFile, options).catch((failure) => {
      // Where several servers start at once, the first to be ready has made them for all.
      if (!isMade()) throw failure
    })
    // Of the others, and of starts that were interrupted
    const left = readdirSync(folder).filter((name) => name.startsWith('database.new'))
    await Promise.allSettled(
      left.map((name) => rm(join(folder, name), { recursive: true, force: true, maxRetries: 5 })),
    )
  }
  // It refuses to start where others may look into its files.
  makePrivate(data, 0o700)
  return { ...options, folder, data, note: join(data, 'postmaster.pid'), password }
}

const addressOf = ({ password }: Files, port: number) => `postgres://quillory:${password}@127.0.0.1:${port}/postgres`

/** PostgreSQL works inside its folder. Where that can't be seen, one of that name may be ours. */
function isAtWork(process: string, data: string): boolean {
  try {
    if (platform !== 'linux')
      return execFileSync('ps', ['-o', 'args=', '-p', process], { encoding: 'utf8' }).includes('postgres')
    const [own, theirs] = [statSync(data), statSync(`/proc/${process}/cwd`)]
    return own.dev === theirs.dev && own.ino === theirs.ino
  } catch {
    return true
  }
}

/**
 * After a crash of the machine, the process that is noted may be somebody else by now, and PostgreSQL would never start.
 * What it reads here is left out when it looks whether another one is at work; all else it still looks at itself.
 */
function passOver({ data, note }: Files): NodeJS.ProcessEnv {
  const [noted = ''] = existsSync(note) ? readFileSync(note, 'utf8').split('\n') : []
  return noted && !isAtWork(noted, data) ? { PG_GRANDPARENT_PID: noted } : {}
}

function startProcess(files: Files, port: number): ChildProcess {
  const { folder, data, isThrowaway } = files
  const settings = [
    'listen_addresses=127.0.0.1',
    'unix_socket_directories=',
    'max_connections=200',
    ...(isThrowaway ? ['fsync=off', 'synchronous_commit=off', 'full_page_writes=off'] : []),
  ]
  const all = ['-D', data, '-p', String(port), ...settings.flatMap((setting) => ['-c', setting])]
  const { program, args, options } = callOf('postgres', folder, all)
  const env = { ...options.env, ...passOver(files) }
  if (!isThrowaway) return spawn(program, args, { ...options, env, stdio: ['ignore', 'ignore', 'pipe'] })
  return spawn('sh', ['-c', ENDS_WITH_PARENT, program, ...args], {
    ...options,
    env: { ...env, THROWAWAY: folder },
    stdio: ['pipe', 'ignore', 'pipe'],
  })
}

/** Of one that a killed server has left, the last guest takes care. */
async function stopUnused(url: string, note: string): Promise<void> {
  const client = new pg.Client({ connectionString: url })
  client.on('error', () => undefined)
  try {
    await client.connect()
    const { rowCount } = await client.query(
      `select from pg_stat_activity where backend_type = 'client backend' and pid != pg_backend_pid()`,
    )
    if (rowCount) return await client.end()
    const id = Number.parseInt(readFileSync(note, 'utf8'), 10)
    process.kill(id, 'SIGINT')
    // On Windows, this ends it at once, and its note stays.
    while (existsSync(note) && process.kill(id, 0)) await delay(20)
  } catch {
    // It has ended by itself.
  }
}

interface Running {
  readonly port: number
  stop(): Promise<void>
}

/**
 * Joins the one that runs, or starts one. Where there was one, it comes back at the same port: other servers may know
 * it. Repairs after a crash may take long.
 */
async function launch(files: Files, fixedPort?: number): Promise<Running> {
  const { note } = files
  const notedPort = () => (existsSync(note) ? Number(readFileSync(note, 'utf8').split('\n')[3]) : 0)
  let port = fixedPort ?? notedPort()
  let child: ChildProcess | undefined
  let [starts, log, told] = [0, '', Date.now()]
  const look = () => stateOf(addressOf(files, port))
  for (let state = await look(); state !== 'ready'; state = await look()) {
    if (state === 'gone' && (!child || child.stderr?.readableEnded)) {
      if (child) isOutOfRoom = log.includes(NO_ROOM)
      if (starts++ === MOST_STARTS) throw new Error(isOutOfRoom ? NO_ROOM : `The database doesn't start:\n${log}`)
      const isTaken = log.includes('could not bind')
      port = fixedPort ?? ((!isTaken && notedPort()) || (await freePort()))
      log = ''
      child = startProcess(files, port)
      child.stderr?.on('data', (text) => (log = `${log}${text}`.slice(-4000)))
    }
    if (Date.now() - told > TELL_EVERY) {
      told = Date.now()
      console.log(`Waiting for the database: ${isOutOfRoom ? 'The disk is full' : lastNews(log)}`)
    }
    await delay(100)
  }
  isOutOfRoom = false
  const stop = async () => {
    if (!child || hasEnded(child)) return stopUnused(addressOf(files, port), note)
    const ended = new Promise((resolve) => child?.once('exit', resolve))
    if (child.stdin) child.stdin.end()
    else child.kill('SIGINT')
    await ended
  }
  return { port, stop }
}

/** A PostgreSQL of our own, on this machine alone. One that a killed server left running is taken over. */
export async function startDatabase(folder: string, options: DatabaseOptions = {}): Promise<OwnDatabase> {
  const files = await prepareFiles(folder, options)
  let own = await launch(files)
  const { port } = own
  const url = addressOf(files, port)
  let launching: Promise<void> | undefined
  let isStopping = false
  // It may crash, or the server that started it may be about to end. Then it goes on here, at the same address.
  const watch = setInterval(async () => {
    if (launching || (await stateOf(url)) !== 'gone' || launching || isStopping) return
    launching = launch(files, port)
      .then(
        (next) => {
          own = next
        },
        (failure: Error) => console.error('The database has ended:', failure.message),
      )
      .finally(() => {
        launching = undefined
      })
  }, 500)
  return {
    url,
    async stop() {
      isStopping = true
      clearInterval(watch)
      await launching
      await own.stop()
    },
  }
}
