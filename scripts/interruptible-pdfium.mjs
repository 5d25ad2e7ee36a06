// Gives PDFium places where it can be stopped. It draws a page in one call, which nothing outside can end, and some
// pages take hours. So its large functions, one of which is always about to start, ask for the time every hundred
// calls: src/engine/loader.ts answers, or throws. The bundler's configuration runs this, so that our own copy of the
// program is there before anything asks for it.
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'

const PACKAGE = createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm')
const TARGET = fileURLToPath(new URL('../src/engine/interruptible-pdfium.wasm', import.meta.url))
/** Smaller ones are called too often to ask. */
const LARGE = 1500
/** The last of the program's variables: a whole number that changes and starts at 1. */
const COUNTDOWN = Buffer.from([0x7f, 0x01, 0x41, 0x01, 0x0b])
const [IMPORTS, VARIABLES, FUNCTIONS] = [2, 6, 10]

const old = readFileSync(PACKAGE)
let at = 0

/** Numbers take as many bytes as they need, the lowest seven bits first. */
function readNumber() {
  let value = 0
  for (let shift = 0; ; shift += 7) {
    const byte = old[at++]
    value += (byte & 0x7f) * 2 ** shift
    if (byte < 0x80) return value
  }
}

function number(value) {
  const bytes = []
  for (; value > 0x7f; value = Math.floor(value / 128)) bytes.push((value % 128) | 0x80)
  return Buffer.from([...bytes, value])
}

function readBytes(length) {
  at += length
  return old.subarray(at - length, at)
}

/** Parts are joined only at the very end: there are tens of thousands. */
const sized = (parts) => [number(parts.reduce((sum, part) => sum + part.length, 0)), ...parts]

/** The place of the function that tells the time among those that the program is given; they have the first numbers. */
function findClock() {
  for (let index = 0, count = readNumber(); index < count; index++) {
    readBytes(readNumber())
    const name = readBytes(readNumber()).toString()
    if (old[at++] !== 0) throw new Error('PDFium is given something other than functions')
    readNumber()
    if (name === 'emscripten_date_now') return index
  }
  throw new Error('PDFium never asks for the time')
}

function withQuestions(clock, countdown) {
  const [get, set] = [0x23, 0x24].map((operation) => Buffer.from([operation, ...number(countdown)]))
  const question = Buffer.concat([
    ...[get, Buffer.from([0x41, 0x01, 0x6b]), set], // countdown = countdown - 1
    ...[get, Buffer.from([0x45, 0x04, 0x40])], // if (countdown === 0) {
    ...[Buffer.from([0x41, 0xe4, 0x00]), set], // countdown = 100
    ...[Buffer.from([0x10, ...number(clock), 0x1a, 0x0b])], // askForTime() }
  ])
  const count = readNumber()
  const functions = Array.from({ length: count }, () => {
    const length = readNumber()
    const start = at
    for (let kinds = readNumber(); kinds > 0; kinds--) {
      readNumber()
      at++
    }
    const variables = old.subarray(start, at)
    return sized([variables, ...(length < LARGE ? [] : [question]), readBytes(start + length - at)])
  })
  return sized([number(count), ...functions.flat()])
}

function rewrite() {
  const sections = [[readBytes(8)]]
  let clock
  let countdown
  while (at < old.length) {
    const kind = old[at++]
    const length = readNumber()
    const start = at
    let section
    if (kind === IMPORTS) clock = findClock()
    if (kind === VARIABLES) {
      countdown = readNumber()
      const others = old.subarray(at, start + length)
      // This script used to change the package itself, and some installations are still from then.
      if (others.subarray(-COUNTDOWN.length).equals(COUNTDOWN)) return old
      section = sized([number(countdown + 1), others, COUNTDOWN])
    }
    if (kind === FUNCTIONS) section = withQuestions(clock, countdown)
    sections.push([Buffer.from([kind])], section ?? sized([old.subarray(start, start + length)]))
    at = start + length
  }
  return Buffer.concat(sections.flat())
}

const program = rewrite()
if (!existsSync(TARGET) || !program.equals(readFileSync(TARGET))) {
  // Others may be reading it, or writing it too.
  const fresh = `${TARGET}.${process.pid}`
  writeFileSync(fresh, program)
  renameSync(fresh, TARGET)
}
