/*
 * Answers two calls of the model: one that asks the user for access to apps, and one that lists
 * the apps it may use. A request turns the model's names into apps, sets aside those that already
 * have a grant, and puts the rest on one card for the user. The chosen tiers are stored in the
 * session's grants, which the listing reads together with the apps that are allowed everywhere.
 * Failures to find or get an app come back as text for the model.
 */
import { asText, ellipsize } from '../../../shared/basics/values'
import type { AppTier } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { AppRequest } from '../../../shared/tools/tool'
import { Refusal } from '../../../shared/tools/tool-failure'
import { log } from '../../shell'
import type { AppGroup, Apps } from '../apps/apps'
import { type FoundApp, findApp, standIns } from '../apps/find-app'
import { appKeysFor } from '../apps/known-apps'
import { copies, showsOtherApps, suggestedTier, tierLabels } from '../apps/tiers'
import type { Action, ComputerCall } from './call'

/** Asks the user for the apps that the model names. What is allowed already is never raised or lowered by it. */
export const requestAccess: Action = async call => {
  const { computer, session, meta } = call
  const { found, missing } = await findNamed(call)
  // The tier comes from the grant already in force, so asking again for an app held at "view"
  // reports "view" and shows no card for it.
  const held = found.flatMap(app => {
    const grant = computer.apps.grantFor(session, app)
    return grant ? [{ ...app, tier: grant.tier }] : []
  })
  const wanted = found.filter(({ key }) => !showsOtherApps(key) && !held.some(app => app.key === key))
  // An empty map means there was nothing to ask, while null means the user refused. Only null ends
  // the call early below.
  const tiers = wanted.length > 0 ? await askUser(call, wanted, missing) : new Map<string, AppTier>()
  const given: { name: string; tier: AppTier }[] = []
  // This is the same array that is filled further down, so meta shows each app pushed later and
  // stays empty after a refusal.
  meta.apps = given
  if (!tiers) {
    meta.error = translate('你没有允许')
    const names = wanted.map(({ name }) => name).join(', ')
    const text = `The user did not allow using ${names}.`
    return { ok: false, denied: true, text }
  }

  const notOpen = ({ running }: FoundApp) => (running ? '' : ' (not open yet: open_application starts it)')
  const lines = wanted.map(app => {
    const { key, name, exe } = app
    // The user can allow the request and still leave out single apps. Those have no tier here and
    // get no grant.
    const tier = tiers.get(key)
    if (!tier) return `${name}: not allowed by the user.`
    // By the name that the user has read. The model's word for it could bring in another app's programs.
    session.grants.set(key, { key, name, tier, exe, keys: appKeysFor(key, name) })
    given.push({ name, tier })
    return `${name}: ${tierLabels[tier]}${notOpen(app)}.`
  })
  for (const app of held) {
    const { name, tier } = app
    given.push({ name, tier })
    lines.push(`${name}: ${tierLabels[tier]} (allowed already)${notOpen(app)}.`)
  }
  for (const { key, name } of found) if (showsOtherApps(key)) lines.push(`${name}: ${copies}`)
  const lacking = missing.join(', ')
  if (lacking) {
    const { ofKind, apps } = await standIns(missing, computer.installed)
    const installed = ofKind ? 'Installed of that kind' : 'Installed, among others'
    const others = apps.length > 0 ? ` ${installed}: ${apps.join(', ')}.` : ''
    lines.push(
      `Not found (not open, not installed as far as Tavrin can tell): ${lacking} — ask the user to open it, then ask again.${others}`,
    )
  }
  const pairs = given.map(({ name, tier }) => `${name}=${tier}`).join(', ')
  log('computer: access', pairs || 'none', ...(lacking ? ['missing', lacking] : []))

  const list = lines.map(line => `- ${line}`).join('\n')
  // Apps held before count as given, so a request for nothing but those succeeds without a
  // question.
  if (given.length > 0) return `Access:\n${list}\nTake a screenshot to see the screen.`
  meta.error = found.length > 0 ? translate('没有允许任何应用') : translate('没有找到这些应用')
  return { ok: false, text: `No access was given.\n${list}` }
}

async function findNamed({ computer: { apps, helper, installed }, session, args }: ComputerCall) {
  // A plain string is split at Western and Chinese commas: "a，b、c" gives three names.
  const named: unknown[] = Array.isArray(args.apps) ? args.apps : asText(args.apps).split(/[,，、]/)
  const names = named.map(name => asText(name).trim()).filter(Boolean)
  if (names.length === 0) throw new Refusal(translate('没有说要哪些应用'), 'give the apps you need in "apps".')
  const running = apps.groupWindowsByApp(await helper.windows())
  const found: FoundApp[] = []
  const missing: string[] = []
  for (const name of names.slice(0, 8)) {
    const app = await findApp(name, running, installed, one => apps.grantFor(session, one) !== undefined)
    // Two names can lead to the same app, which is then kept once, by key.
    if (!app) missing.push(name)
    else if (!found.some(({ key }) => key === app.key)) found.push(app, ...strays(app, running, apps))
  }
  return { found, missing }
}

/** Programs of the same app that run from a place where any program could lie. Each needs its own permission. */
function strays(app: FoundApp, running: AppGroup[], apps: Apps): FoundApp[] {
  const keys = appKeysFor(app.key, app.name)
  // The trial grant is only passed to covers and never stored. A program counts as a stray when
  // its key belongs to the app but such a grant would not reach it, as with wechatappex.exe
  // running from a user's Roaming folder beside weixin.exe.
  const isStray = ({ app: other }: AppGroup) =>
    other.key !== app.key && keys.includes(other.key) && !apps.covers({ ...app, tier: 'view', keys }, other)
  return running.filter(isStray).map(group => ({ ...group.app, running: true }))
}

/** The tier that the user chose, by app key. Null when they refuse. */
async function askUser(call: ComputerCall, wanted: FoundApp[], missing: string[]) {
  const { computer, card, args } = call
  const apps = await Promise.all(
    wanted.map(async ({ key, name, exe, running }): Promise<AppRequest> => {
      const icon = exe && (await computer.platform.shell.programIcon(exe).catch(() => null)) // the card has a plain one
      return { key, name, exe, tier: suggestedTier(key), running, ...(icon && { icon }) }
    }),
  )
  const title = translate('模型想操作电脑上的这些应用')
  const detail = ellipsize(asText(args.reason).trim(), 300)
  const { decision, extra } = await card.choose({ risk: 'computer', kind: 'access', title, detail, apps, missing })
  // Without a list in the answer, the suggested tiers hold. Keys that were never asked about do no
  // harm, because the caller looks up only the apps it wanted.
  return decision === 'deny' ? null : new Map((extra.apps ?? apps).map(({ key, tier }) => [key, tier]))
}

export const listApps: Action = async ({ computer: { apps, helper }, session }) => {
  const [wins, front] = await Promise.all([helper.windows(), helper.front()])
  const inFront = front && apps.identify(front).key
  const listed = new Set<string>()
  const lines: string[] = []
  for (const { app, wins: own } of apps.groupWindowsByApp(wins)) {
    const grant = apps.grantFor(session, app)
    if (!grant) continue
    // The grant's key is noted, not the window's, since one grant can cover programs with other
    // keys. Otherwise the app would be listed again below as not open.
    listed.add(grant.key)
    const titles = own.filter(({ min }) => !min).map(({ title }) => `"${ellipsize(title, 60)}"`)
    const state = titles.length > 0 ? `— ${titles.slice(0, 4).join(', ')}` : '(minimized)'
    lines.push(`- ${app.name} (${grant.tier}): open ${state}${app.key === inFront ? ' — in front' : ''}`)
  }
  // Session grants come first, so when a key is in both lists, the session's entry is the one
  // printed.
  for (const { key, name, tier } of [...session.grants.values(), ...apps.alwaysAllowed()]) {
    if (!listed.has(key)) lines.push(`- ${name} (${tier}): not open`)
    listed.add(key)
  }
  return lines.length > 0 ? ['Apps you may use:', ...lines].join('\n') : 'No apps allowed yet: use request_access.'
}
