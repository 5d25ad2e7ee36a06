import { expect, it } from 'vitest'
import { findRatios } from './named-ratios'

it.each<[string, number[]]>([
  ['SCALA:\r\n2017/07/13 01 04\r\n1:50 A', [50]],
  ['Grundriss M 1 : 100', [100]],
  ['Échelle 1/50 · feuille 1/5', [50]],
  ['Sheet 04 1/4" = 1\'-0"', [48]],
  ['1 1/2" = 1\'-0"', [8]],
  ['1" = 20\'', [240]],
  ['Scala 1:10,5,2', [10, 5, 2]],
  ['Maßstab 1:12,5', [12, 5, 12.5]],
  ['Scale 1:2,500, map 1:25 000', [2500, 25_000]],
  ['Scale 2:1', [0.5]],
  ['Scale 1:50/1:20, 1:5,1:2 01', [50, 20, 5, 2]],
  // Neither times, nor dates, mixtures, sheets or parts of an inch
  ['Scale as shown, 1:50:23 on 1/25/2020 at 1:30 PM, concrete 1:2:4, sheet 1/12, board 1/32"', []],
  ['Slope 1:50', []],
  ['ESCALA 1:10 SIN ESCALA', [10, 0]],
  ['Plan, scale 1:50, map N.T.S.', [50, 0]],
  ['Scale 1:10 @ A3, not to scale if reduced. No scaling from this drawing', [10]],
  ['Do not scale. Ramp 1:10', []],
  ['Do not scale. 1:100 @ A3', [100]],
  ['Stairs 1:2, Wall-Tech', []],
])('%s', (text, ratios) => {
  expect([...new Set(findRatios(text))]).toEqual(ratios)
})
