/** A small shop to run errands in: search, choose, fill in, sign in, pay. Its forms tell what was sent in their addresses. */

const lamps = ['Brass desk lamp', 'Paper floor lamp', 'Glass reading lamp']

/**
 * A missing parameter gives an empty text instead of "null". The three signs become numeric
 * references, so "A&B" turns into "A&#38;B".
 */
const escaped = (text: string | null) => (text ?? '').replace(/[<&"]/g, sign => `&#${sign.charCodeAt(0)};`)

/**
 * The title goes in twice, in the tab and as the heading, and exactly as given, so callers escape
 * whatever they take from the query first.
 */
const page = (
  title: string,
  body: string,
) => `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title>
  <style>
    body { margin: 0; font: 18px/1.5 sans-serif; color: #223 }
    header { padding: 18px 40px; background: #1d3b53; color: white; font-weight: bold }
    main { padding: 8px 40px }
    label { display: block; margin: 14px 0 }
    input, select, button { padding: 8px 14px; font: inherit }
  </style><header>Harbour Lamps</header><main><h1>${title}</h1>${body}</main>`

/**
 * The keys are bare paths. Forms without a method send their fields in the query of the next
 * address, where the server's list of requests shows them. The two forms with method "post" send
 * theirs in the body, so that list shows only their path.
 */
export const shopPages: Record<string, (query: URLSearchParams) => string> = {
  '/shop': () =>
    page(
      'Lamps for every room',
      `<form role="search" action="/shop/found"><input name="q" placeholder="Search lamps"></form>
      <p><a href="/shop/account">Your account</a></p>`,
    ),
  '/shop/found': query => {
    // "desk" finds one lamp. A missing or empty q finds all three, as any name includes the empty
    // text.
    const found = lamps.filter(lamp => lamp.toLowerCase().includes(query.get('q') ?? ''))
    // The names are the constants above, so they go in unescaped; the browser encodes their spaces
    // when the link is followed.
    return page('Results', found.map(lamp => `<h2><a href="/shop/lamp?name=${lamp}">${lamp}</a></h2>`).join(''))
  },
  '/shop/lamp': query =>
    page(
      escaped(query.get('name')),
      `<form action="/shop/paid">
        <label for="size">Size</label><select id="size" name="size"><option>Small<option>Large</select>
        <label>Deliver to <input name="to"></label>
        <button>Pay 48 €</button>
      </form>`,
    ),
  '/shop/paid': query => page('Thank you', `<p>It is on its way to ${escaped(query.get('to'))}.</p>`),
  '/shop/basket': () =>
    page(
      'Basket',
      '<form method="post" action="/shop/ordered"><input type="hidden" name="lamp"><button>Order</button></form>',
    ),
  '/shop/ordered': () =>
    page('Ordered', '<form method="post" action="/shop/ordered"><button>The same again</button></form>'),
  '/shop/account': () =>
    page(
      'Your account',
      `<form action="/shop/welcome">
        <label>Name <input name="user" autofocus></label>
        <label>Password <input name="password" type="password"></label>
        <button>Enter</button>
      </form>`,
    ),
  '/shop/welcome': query => page(`Welcome, ${escaped(query.get('user'))}`, ''),
}
