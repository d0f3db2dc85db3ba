import { expect, test } from 'vitest'
import { DataUrlRewriter } from './data-url-rewriter'
import { collectMediaFromAnswer } from './media-in-answer'
import { MediaLinkRewriter } from './media-link-rewriter'

const data = 'iVBORw0KGgo'.padEnd(200, 'A')
const url = `data:image/png;base64,${data}`
const speech = '//NExA'.padEnd(200, 'A')
const lines = data.replace(/.{76}/g, '$&\n')
const shown = '\n\n![图片](zivel-file://att/200.png)\n\n'

test.each([
  ['a picture and a full stop', `Look: ${url}.`, `Look: ${shown}.`],
  ['words behind it', `${url}\n\nHere is your cat`, `${shown}\n\nHere is your cat`],
  ['a Markdown picture', `![cat](${url}) meow`, '![cat](zivel-file://att/200.png) meow'],
  ['data in lines', `data:image/png;base64,${lines}. Nice`, `${shown}. Nice`],
  ['a short example', 'Write (data:image/png;base64,AAAA) there', 'Write (data:image/png;base64,AAAA) there'],
  ['an icon in a page', `<img src="${url}"> a{background:url(${url})}`, `<img src="${url}"> a{background:url(${url})}`],
  ['words about such addresses', 'They begin with data:image/png', 'They begin with data:image/png'],
  ['other data', 'The data: 5 images', 'The data: 5 images'],
])('a text with %s keeps its words and loses the data', async (_, text, expected) => {
  for (const size of [1, 7, 1000]) {
    const rewriter = new DataUrlRewriter({ saveDataUrl: async address => `${address.length - 22}.png` })
    let output = ''
    for (const piece of text.match(new RegExp(`.{1,${size}}`, 'gs')) ?? []) output += await rewriter.push(piece)
    expect(output + (await rewriter.flush())).toBe(expected)
  }
})

test.each([
  ['![cat](https://a.test/cat)!', '<cat https://a.test/cat>!'],
  [`![${'a cat, '.repeat(99)}](https://a.test/cat)`, `<${'a cat, '.repeat(99)} https://a.test/cat>`],
  ['[film](<https://a.test/f.mp4?x=1>)', '<film https://a.test/f.mp4?x=1>'],
  ['a [page](https://a.test/page) and [brackets] (so)', 'a [page](https://a.test/page) and [brackets] (so)'],
  ['![gone](https://a.test/gone.png) !', '![gone](https://a.test/gone.png) !'],
  ['![cat](https://a.test/cat "My cat (2)") [1]', '<cat https://a.test/cat> [1]'],
  ['[![cat](https://a.test/cat.png)](https://a.test/cat.png "Large"), so', '<cat https://a.test/cat.png>, so'],
  ['[ ![film](https://a.test/still.png) ](https://a.test/f.mp4)', '<film https://a.test/f.mp4>'],
  ['[![cat](zivel-file://att/1.png)](/page)', '![cat](zivel-file://att/1.png)'],
  ['[![gone](https://a.test/gone.png)](https://a.test/) [x', '![gone](https://a.test/gone.png) [x'],
])('links in "%s" become stored media', async (text, expected) => {
  const toMarkdown = async (address: string, alt?: string) => (/gone|^zivel/.test(address) ? '' : `<${alt} ${address}>`)
  const rewriter = new MediaLinkRewriter({ toMarkdown })
  let output = ''
  for (const piece of text.match(/.{1,7}/gs) ?? []) output += await rewriter.push(piece)
  expect(output + rewriter.flush()).toBe(expected)
})

test.each([
  [{ images: [{ image_url: { url } }, 'https://a.test/b.png'] }, [url, 'https://a.test/b.png']],
  [{ image: { b64_json: data, mime_type: 'image/png' } }, [url]],
  [{ media: [{ inlineData: { mimeType: 'image/png', data } }] }, [url]],
  [
    {
      content: [
        { type: 'image', source: { media_type: 'image/png', data } },
        { type: 'text', text: url },
      ],
    },
    [url],
  ],
  [{ videos: [{ url: 'https://a.test/v.mp4' }], image: 'a word' }, ['https://a.test/v.mp4']],
  [{ audios: [speech] }, [`data:application/octet-stream;base64,${speech}`]],
  [{ content: 'text', role: 'assistant' }, []],
])('media are found wherever a service puts them (%#)', (answer, media) => {
  expect(collectMediaFromAnswer(answer)).toEqual(media)
})
