import { CellError, notFound, numberOf, type Scalar, truthOf } from '../values'
import { numberFunctions } from './numbers'
import { textFunctions } from './texts'
import { timeFunctions } from './times'

const isError = (value: Scalar | undefined) => value instanceof CellError

const checks: Record<string, (value?: Scalar) => boolean> = {
  ISBLANK: value => value === null,
  ISNUMBER: value => typeof value === 'number',
  ISTEXT: value => typeof value === 'string',
  ISNONTEXT: value => typeof value !== 'string',
  ISLOGICAL: value => typeof value === 'boolean',
  ISERROR: isError,
  ISERR: value => isError(value) && value !== notFound,
  ISNA: value => value === notFound,
}

/** These take an error as it is. */
export const meetsErrors: ReadonlySet<string> = new Set(Object.keys(checks))

/** What takes single values. Given whole ranges, such a function answers for each cell. */
export const functionsOfOne: Record<string, (...values: Scalar[]) => Scalar> = {
  ...numberFunctions,
  ...textFunctions,
  ...timeFunctions,
  ...checks,
  ISEVEN: (value = null) => Math.trunc(numberOf(value)) % 2 === 0,
  ISODD: (value = null) => Math.trunc(numberOf(value)) % 2 !== 0,
  // So LibreOffice writes them.
  TRUE: () => true,
  FALSE: () => false,
  NOT: (value = null) => !truthOf(value),
  NA: () => {
    throw notFound
  },
}
