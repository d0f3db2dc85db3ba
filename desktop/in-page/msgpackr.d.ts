/**
 * Types this entry of msgpackr by borrowing `Packr` from the package's main declarations.
 */
declare module 'msgpackr/index-no-eval' {
  export { Packr } from 'msgpackr'
}
