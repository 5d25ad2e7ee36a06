import { totalmem } from 'node:os'

const GB = 2 ** 30
const memory = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY)
/** For a program that reads files of anybody */
export const PROGRAM_KB = Math.round(Math.max(GB, memory / 4) / 1024)

/**
 * What a shell does before it becomes a program that reads files of anybody: a small one may unpack to more than the
 * machine has. It gets a quarter of the memory, and should all run out, the system ends it before the server.
 */
export const LIMIT_MEMORY = `
{ echo 1000 > /proc/self/oom_score_adj; } 2>/dev/null || :
ulimit -d ${PROGRAM_KB} 2>/dev/null || :
`
