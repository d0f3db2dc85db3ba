const version = /(?:claude[-_ ]?|(?:opus|sonnet|haiku)[-_ ]?)(\d{1,2})(?!\d)(?:[-._](\d)(?!\d))?/

/** The version in a Claude model's id, such as 4.5. A date behind the number is no minor version. */
export function claudeVersionOf(modelId: string): number | undefined {
  const [, major, minor = '0'] = version.exec(modelId.toLowerCase().replace(/^.*\//, '')) ?? []
  return major === undefined ? undefined : Number(`${major}.${minor}`)
}
