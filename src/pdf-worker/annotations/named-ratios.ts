// The ratios that a sheet of drawings names in its own words: "Scale 1:50", "M 1/100", "1/4″ = 1′-0″".

import { readLength } from '@/annotations/measurement/typed-length'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { readPlainText } from '@/engine/page-characters'

/**
 * Where no word speaks of a scale, 1:50 may as well be a slope, a mixture or a time. "Do not scale" speaks of none, but
 * "1:50 @ A3" does, and in German the letter M.
 */
const SCALE_WORD =
  /(?<!\bnot (?:to )?(?:be )?)scal|skal|schaal|(?<!\p{L})(?:[ée]ch(?:elle|\b)|esc\b)|ma(?:ß|ss|sss)stab|\bM[ .:=]*1 ?[:/]|\d ?@ ?A\d\b|масштаб|měřítk|mierk|lépték|mittakaava|målest|ölçe[kğ]|縮尺|比例|尺度/iu

/** "Sin escala", "not to scale", "N.T.S.", but neither "no scaling" nor "not to scale if reduced" */
const WITHOUT_SCALE =
  /(?<!\p{L})(?:(?:not to|no|sin|sem|senza|fuori|sans|hors|ohne|bez|без) (?:e?[sš][ck]al|[ée]chelle|ma(?:ß|ss|sss)stab|масштаб|měřítk)(?!ing|ed|e (?:if|when|unless))|n\.?t\.?s(?!\p{L}))/iu

/** Neither times (1:30:05) nor mixtures (1:2:4) */
const REDUCED = /(?<![\d:])1 ?: ?(\d+(?: 000|['’]\d{3}|[.,]\d+)*)(?![\d:]| ?[ap]\.?m\b)/giu
const ENLARGED = /(?<![\d:])(\d+) ?: ?1(?![\d:]|[.,]\d)/gu
/** Smaller ones are sheets that are counted, and parts of an inch. */
const FRACTION = /(?<![\d.,:/])1 ?\/ ?([2-9]\d|\d{3,})(?![\d/]| ?["″”])/gu
const IMPERIAL = /(?<![\d/])((?:[1-9][ -])?\d{1,2}(?:\/\d+)? ?["″”]) ?= ?(\d+ ?['′’](?:[ -]*\d+ ?["″”])?)/gu

/** Some list all of their drawings: "1:10,5,2" are three. But 1:12,5 is one, and so is 1:2,500. */
function numbersIn(text: string): number[] {
  const plain = text.replace(/(?<!\d)(\d)[.,'’](?=\d{3}(?!\d))|[.,'’ ](?=000)/g, '$1')
  return [...plain.split(','), plain.replace(',', '.')].map(Number).filter((number) => number > 0)
}

/**
 * How many times smaller than the world: 50 for 1:50, and 0 where a drawing is said to have no scale. Without any that is
 * surely meant so, there are none.
 */
export function findRatios(text: string): readonly number[] {
  const all = (pattern: RegExp) => [...text.matchAll(pattern)]
  const inInches = (length = '') => readLength(length, 'in')
  const imperial = all(IMPERIAL).map(([, paper, world]) => inInches(world) / inInches(paper))
  if (!SCALE_WORD.test(text)) return imperial
  return [
    ...imperial,
    ...[...all(REDUCED), ...all(FRACTION)].flatMap(([, number = '']) => numbersIn(number)),
    ...all(ENLARGED).map(([, number]) => 1 / Number(number)),
    ...(WITHOUT_SCALE.test(text) ? [0] : []),
  ]
}

const ratiosOfPages = new WeakMap<PdfDictionary, readonly number[]>()

/** Reads the words of a page once: on a dense plan, that takes a while. */
export function readNamedRatios(page: EnginePage): readonly number[] {
  const ratios = ratiosOfPages.get(page.dictionary) ?? findRatios(readPlainText(page))
  ratiosOfPages.set(page.dictionary, ratios)
  return ratios
}
