/**
 * A speech model for the real engine, of a few kilobytes. It has the form of a SenseVoice model and no ears: whatever
 * it is played, it says a greeting in the language it is asked for, with a full stop when it is asked for punctuation.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const tokens = ['<blank>', '<|a|>', '<|b|>', '<|c|>', '<|d|>', '你好', '世界', '▁Hello', '▁world', '.']
/** Every answer opens with four tokens that the engine leaves out. */
const opening = tokens.slice(1, 5)
const greetings = [['你好', '世界'], ['你好'], ['▁Hello', '▁world']]
/** Enough for half a minute. */
const frames = 520

const facts = {
  vocab_size: tokens.length,
  lfr_window_size: 7,
  lfr_window_shift: 6,
  normalize_samples: 0,
  with_itn: 1,
  without_itn: 0,
  lang_auto: 0,
  lang_zh: 1,
  lang_en: 2,
  lang_ja: 0,
  lang_ko: 0,
  lang_yue: 0,
  neg_mean: Array(560).fill(0).join(),
  inv_stddev: Array(560).fill(1).join(),
}

export function writeSpeechModel(dir: string): void {
  mkdirSync(dir, { recursive: true })
  writeFileSync(join(dir, 'tokens.txt'), tokens.map((token, id) => `${token} ${id}\n`).join(''))
  const graph = message(
    [1, node('Gather', ['greetings', 'language'], 'words')],
    [1, node('Gather', ['stops', 'text_norm'], 'stop')],
    [1, node('Add', ['words', 'stop'], 'logits')],
    [2, 'greeter'],
    [
      5,
      scores(
        'greetings',
        greetings.map(words => [...opening, ...words]),
      ),
    ],
    [5, scores('stops', [[], [...Array<string>(6).fill(''), '.']])],
    [11, port('x', float, 3)],
    ...['x_length', 'language', 'text_norm'].map((name): Field => [11, port(name, whole, 1)]),
    [12, port('logits', float, 3)],
  )
  const notes = Object.entries(facts).map(([key, value]): Field => [14, message([1, key], [2, String(value)])])
  writeFileSync(join(dir, 'model.int8.onnx'), message([1, 8], [7, graph], [8, message([2, 13])], ...notes))
}

// The model's file is a protocol buffer: numbered fields, as onnx.proto lists them.

type Field = [number: number, value: number | string | Buffer]

const [float, whole] = [1, 6]

function node(operation: string, inputs: string[], output: string): Buffer {
  return message(...inputs.map((name): Field => [1, name]), [2, output], [4, operation])
}

function port(name: string, type: number, dimensions: number): Buffer {
  const shape = message(...Array<Field>(dimensions).fill([1, message()]))
  return message([1, name], [2, message([1, message([1, type], [2, shape])])])
}

/** For each answer and frame, 1 for the token that is said and 0 for all others. */
function scores(name: string, answers: string[][]): Buffer {
  const values = Float32Array.from(
    answers.flatMap(said =>
      Array.from({ length: frames }, (_, i) => tokens.map(token => Number(token === said[i]))).flat(),
    ),
  )
  return message(
    [1, answers.length],
    [1, frames],
    [1, tokens.length],
    [2, float],
    [8, name],
    [9, Buffer.from(values.buffer)],
  )
}

function message(...fields: Field[]): Buffer {
  return Buffer.concat(
    fields.flatMap(([number, value]) => {
      if (typeof value === 'number') return [varint(number * 8), varint(value)]
      const bytes = Buffer.from(value)
      return [varint(number * 8 + 2), varint(bytes.length), bytes]
    }),
  )
}

function varint(value: number): Buffer {
  return value < 128 ? Buffer.of(value) : Buffer.concat([Buffer.of(128 + (value % 128)), varint(value >> 7)])
}
