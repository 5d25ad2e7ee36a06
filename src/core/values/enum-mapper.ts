type OutsideValue = string | number

/** What one value of an enumeration is called in the two vocabularies of the server. */
export interface EnumRow {
  readonly pdf?: OutsideValue
  readonly projects?: OutsideValue
}

type Column = keyof EnumRow

interface EnumDialect<Key, Value, Missing = undefined> {
  toApi(value: Key | Missing | null | undefined): Value | undefined
  fromApi(value: OutsideValue | null | undefined): Key | Missing
}

export interface EnumMapper<Key, Row extends EnumRow, Missing = undefined> {
  readonly pdf: EnumDialect<Key, Row['pdf'], Missing>
  readonly projects: EnumDialect<Key, Row['projects'], Missing>
}

/** From each outside value of a column to its key. Where rows share a value, the last row wins. */
function invertEnumTable<Key extends string>(
  table: Readonly<Record<Key, EnumRow>>,
  column: Column,
): ReadonlyMap<OutsideValue, Key> {
  const keys = new Map<OutsideValue, Key>()
  for (const key of Object.keys(table) as Key[]) {
    const value = table[key][column]
    if (value !== undefined) keys.set(value, key)
  }
  return keys
}

function createMapper<Key extends string | number, Row extends EnumRow, Missing>(
  table: Readonly<Record<Key, Row>>,
  defaults: Partial<Row>,
  missing: Missing,
  findKey: (keys: ReadonlyMap<OutsideValue, string>, value: OutsideValue) => Key | undefined,
): EnumMapper<Key, Row, Missing> {
  const dialect = <C extends Column>(column: C): EnumDialect<Key, Row[C], Missing> => {
    let keys: ReadonlyMap<OutsideValue, string> | undefined
    return {
      toApi(value) {
        if (value === missing || value === null || value === undefined) return defaults[column]
        const key = value as Key
        return (Object.hasOwn(table, key) ? table[key][column] : undefined) ?? defaults[column]
      },
      fromApi(value) {
        if (value === null || value === undefined) return missing
        keys ??= invertEnumTable(table as Readonly<Record<string, EnumRow>>, column)
        return findKey(keys, value) ?? missing
      },
    }
  }
  return { pdf: dialect('pdf'), projects: dialect('projects') }
}

/**
 * Converts the application's values of an enumeration to and from the two vocabularies of the server.
 * `defaults` travel in place of a value that is `missing` or has no name.
 */
function createEnumMapper<Key extends string, Row extends EnumRow, Missing = undefined>(
  table: Readonly<Record<Key, Row>>,
  defaults: Partial<Row>,
  missing: Missing,
): EnumMapper<Key, Row, Missing> {
  return createMapper(table, defaults, missing, (keys, value) => keys.get(value) as Key | undefined)
}

export function enumMapper<Key extends string, Row extends EnumRow>(
  table: Readonly<Record<Key, Row>>,
): EnumMapper<Key, Row> {
  return createEnumMapper(table, {}, undefined)
}

/** The same for enumerations whose values are numbers. Names that only arrive in capitals are found, too. */
function createNumericEnumMapper<Key extends number, Row extends EnumRow, Missing = undefined>(
  table: Readonly<Record<Key, Row>>,
  defaults: Partial<Row>,
  missing: Missing,
): EnumMapper<Key, Row, Missing> {
  return createMapper(table, defaults, missing, (keys, value) => {
    const key = keys.get(value) ?? keys.get(String(value).toLowerCase())
    return key === undefined ? undefined : (Number(key) as Key)
  })
}

export function numericEnumMapper<Key extends number, Row extends EnumRow>(
  table: Readonly<Record<Key, Row>>,
): EnumMapper<Key, Row> {
  return createNumericEnumMapper(table, {}, undefined)
}
