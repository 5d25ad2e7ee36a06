import { createContext, use } from 'react'
import { stringHash } from '@/core/values/text'

export const USER_COLOR_PALETTE = [
  ...['#5bd183', '#3496c7', '#e65c5c', '#74dadf', '#ee98e6', '#f9d55f', '#395c45', '#585797', '#940b41'],
  ...['#617883', '#a0749f', '#d1b5ab', '#b25d5d', '#b7ca9e', '#204eff', '#e9aa25', '#3aa55e', '#ff937e'],
  ...['#69976d', '#e358ad', '#cc832f', '#614470', '#b48ddc', '#91ae24', '#e21359', '#7b3d3d', '#00ae7e'],
  ...['#5e6470', '#6d7bd0', '#424834', '#97ab71', '#3d8c90', '#7e2575', '#333a48', '#cb7e99', '#4ab5ce'],
  ...['#235d68', '#e15d8a', '#dab53b', '#70764b', '#2c70cd', '#6aa39e', '#be9970', '#8c83c8', '#9e7c21'],
  ...['#603050', '#81c26b', '#9fb0ac', '#dba907', '#c75441', '#1d54b8', '#39776b', '#735a92', '#626e7f'],
  ...['#8ab78a', '#e99b23', '#405589', '#71303d', '#5bbb74', '#e26490', '#5997e7', '#c49f7b'],
] as const

export const userColorAt = (position: number): string =>
  USER_COLOR_PALETTE[position % USER_COLOR_PALETTE.length] ?? USER_COLOR_PALETTE[0]

/** Where in the palette a person's colour stands, unless it is taken there */
export const positionOfPerson = (id: string): number => Math.abs(stringHash(id)) % USER_COLOR_PALETTE.length

/**
 * Colours by a person's id, for a place where nobody may be taken for another: in an open document, cursors, markups and
 * pictures all wear these.
 */
export const PersonColors = createContext<ReadonlyMap<string, string>>(new Map())

/** The one colour of a person, by their id; nowhere else is one chosen. */
export const usePersonColor = (id = ''): string => use(PersonColors).get(id) ?? userColorAt(positionOfPerson(id))
