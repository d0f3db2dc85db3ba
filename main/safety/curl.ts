import { isInOwnNetwork } from '../shell'
import { type Argument, hasOption, plainWords, valuesOf } from './arguments'

export function curlData(): string {
  return '-d --data --data-raw --data-binary --data-urlencode --data-ascii --json -F --form -T --upload-file'
}

export function curlTakes(): string {
  return `${curlData()} -X --request -H --header -o --output --output-dir -A --user-agent -e --referer -m --max-time -r
    --range --connect-timeout -w --write-out -b --cookie -c --cookie-jar -u --user --retry --retry-delay`
}

/** With others it reads files, takes other ways or believes other certificates. */
const curlOptions = new RegExp(
  `^(?:-[sSfLoOHXmIivrCAeGg46#b]+|--(?:${[
    'silent|show-error|fail(?:-with-body)?|location|output(?:-dir)?|remote-name(?:-all)?|header|request|max-time|head',
    'include|verbose|range|continue-at|user-agent|referer|get|globoff|ipv[46]|progress-bar|no-progress-meter|cookie',
    'compressed|create-dirs|connect-timeout|retry(?:-[a-z-]+)?|http[\\d.]+|url|parallel|limit-rate|remote-time|write-out',
  ].join('|')})|-w)$`,
)

/** Whether it only talks to programs of this computer. */
export function staysHere(args: readonly Argument[]): boolean {
  const here = /^(?:https?:\/\/)?(?:localhost|127\.0\.0\.1|\[::1\]|0\.0\.0\.0)(?::[\d*]+)?(?:[/?#]|$)/i
  return [...plainWords(args), ...valuesOf(args, '-Uri')].every(address => here.test(address))
}

/** Whether it reads what another computer of the user's network shows, such as their router, or a cloud its keys. */
export function readsNearby(args: readonly Argument[]): boolean {
  return [...plainWords(args), ...valuesOf(args, '-Uri')].some(address => {
    const url = /^\w+:\/\//.test(address) ? address : `http://${address}`
    return URL.canParse(url) && isInOwnNetwork(new URL(url).hostname.replace(/^\[|\]$/g, ''))
  })
}

/** From elsewhere it only fetches. A program of this computer may be told all but to delete. */
export function onlyFetches(args: readonly Argument[]): boolean {
  const method = valuesOf(args, '-X --request').join(' ')
  if (/delete/i.test(method)) return false
  if (staysHere(args)) return true
  const isKnown = args.every(({ option }) => option === '' || curlOptions.test(option))
  const isWeb = plainWords(args).every(address => !/^(?!https?:|file:)[a-z]+:\/\//i.test(address))
  // "@" and a lone name stand for a file that is sent.
  const sendsFile =
    valuesOf(args, '-H --header').some(header => header.startsWith('@')) ||
    valuesOf(args, '-b --cookie').some(cookie => !cookie.includes('='))
  return isKnown && isWeb && !sendsFile && !hasOption(args, curlData()) && /^(?:get|head|options)?$/i.test(method)
}
