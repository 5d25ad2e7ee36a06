import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { LIMIT_MEMORY, PROGRAM_KB } from '../files/memory-limit'
import { OutOfMemory, TookTooLong } from '../files/worker-pool'

const run = promisify(execFile)

/** What programs need of the machine: themselves, their libraries and settings, fonts, and the usual paper */
const SHOWN = [
  ...['bin', 'sbin', 'lib', 'lib32', 'lib64', 'usr/bin', 'usr/sbin', 'usr/lib', 'usr/lib32', 'usr/lib64'],
  ...['usr/libexec', 'usr/share', 'usr/local/share/fonts', 'var/cache/fontconfig', 'var/lib/ghostscript'],
  'opt/libreoffice*',
  ...['etc/alternatives', 'etc/fonts', 'etc/ghostscript', 'etc/ld.so.cache', 'etc/libreoffice', 'etc/papersize'],
  ...['dev/null', 'dev/random', 'dev/urandom', 'dev/zero'],
]

/**
 * Builds a file system of its own in memory, with nothing but these places, for reading only, and the folder as /work;
 * then takes away the real one and becomes the program. Where the server is root, so is the program: it could change the
 * settings of the machine in /proc, so that is for reading only, too, and no right is left to mount anything anew.
 */
const SCRIPT = `${LIMIT_MEMORY}
set -e
folder=$1 shown=$2; shift 2
root=$folder/root
mkdir -p "$root"
mount -t tmpfs -o size=${PROGRAM_KB >> 1}k none "$root"
cd /
for place in $shown; do
  [ -e "/$place" ] || continue
  mkdir -p "$(dirname "$root/$place")"
  if [ -L "/$place" ]; then cp -P "/$place" "$root/$place"; continue; fi
  if [ -d "/$place" ]; then mkdir -p "$root/$place"; else : > "$root/$place"; fi
  mount --rbind "/$place" "$root/$place"
  mount -o remount,bind,ro "$root/$place" 2>/dev/null || [ ! -w "/$place" ] || [ -c "/$place" ]
done
mkdir "$root/proc" "$root/tmp" "$root/work" "$root/old"
mount -t proc -o ro proc "$root/proc"
mount --bind "$folder/files" "$root/work"
cd "$root"
pivot_root . old
umount -l /old
cd /work
exec setpriv --bounding-set=-all --inh-caps=-all --no-new-privs "$@"
`

/** How a shell tells that a program was ended by SIGKILL */
const KILLED = 137

const ENVIRONMENT = { PATH: '/usr/bin:/bin:/usr/sbin:/sbin', HOME: '/tmp', LANG: 'C.UTF-8' }

/**
 * Runs a program on files that come from anybody. It sees the folder's `files` as /work, and neither the rest of the
 * machine, nor the server's environment, nor a network. When its time is over, all that it has started ends with it.
 */
export async function runShutIn(folder: string, command: readonly string[], end: AbortSignal): Promise<void> {
  const spaces = ['--user', '--map-root-user', '--mount', '--net', '--pid', '--ipc', '--uts', '--fork', '--kill-child']
  const shell = ['/bin/sh', '-c', SCRIPT, 'sh', folder, SHOWN.join(' ')]
  if (end.aborted) throw new TookTooLong()
  const running = run('unshare', [...spaces, ...shell, ...command], { env: ENVIRONMENT, maxBuffer: 2 ** 24 })
  // It heeds nothing less, and the option "signal" of Node.js 20 sends less.
  end.addEventListener('abort', () => running.child.kill('SIGKILL'), { once: true })
  await running.catch(({ code, stderr = '' }: { code?: unknown; stderr?: string }) => {
    if (end.aborted) throw new TookTooLong()
    if (code === KILLED) throw new OutOfMemory()
    // Its last words: the whole command would fill the log.
    throw new Error(`${command[0]} ended with ${code}. ${stderr.trim().split('\n').at(-1)?.slice(0, 300)}`)
  })
}
