/*
 * Gathers the sample conversations into one list for a language, and builds the general ones here:
 * steps, formatted answers, media, a plan, an error and two very long chats. recordedChats makes a
 * single say function and hands it to every builder, so the whole list comes out in one language.
 * The builders are independent of each other but for bigChat, which reuses the text of answerChat.
 * Because longChat reads the page's address, the list has to be built where location exists.
 */
import type { Conversation } from '../../shared/chat/conversation'
import type { Language } from '../../shared/texts/translate'
import { answer, chat, now, picture, type Say, sent, text, thought, tool } from './record'
import { browserChat, computerChat, toolsChat } from './recorded-calls'
import { figuresChat, slidesChat, studioChat } from './recorded-results'
import { commandChat, fileChat } from './recorded-steps'
import { researchChat, webChat } from './recorded-web'

/** Chats as they lie on disk, one for each thing that can be looked at. */
export function recordedChats(language: Language): Conversation[] {
  // Just 'en' picks the English text; any other language value gets the Chinese one. Both strings
  // are built before the choice is made, so neither may depend on being skipped.
  const say = (zh: string, en: string) => (language === 'en' ? en : zh)
  return [
    mediaChat(say),
    stepsChat(say),
    answerChat(say),
    planChat(say),
    errorChat(say),
    longChat(say),
    bigChat(say),
    fileChat(say),
    commandChat(say),
    webChat(say),
    researchChat(say),
    toolsChat(say),
    browserChat(say),
    computerChat(say),
    studioChat(say),
    slidesChat(say),
    figuresChat(say),
  ]
}

/**
 * Puts a thought, text, finished-looking calls, a failed edit and a command that waits for
 * approval into one answer. The request carries an attachment, so the bubble of the user has more
 * than text as well.
 */
function stepsChat(say: Say): Conversation {
  return chat('steps', say('复核卡尔曼滤波的推导', 'Check the Kalman filter proof'), [
    sent(
      say(
        '帮我复核笔记里的卡尔曼滤波推导，把 filter.py 里更新协方差的那一步改成 Joseph 形式，再跑一遍测试。',
        'Check the Kalman filter derivation in my notes, change the covariance update in filter.py to the Joseph form, and run the tests again.',
      ),
      {
        attachments: [
          {
            id: 'notes',
            kind: 'file',
            name: 'kalman-notes.md',
            mime: 'text/markdown',
            size: 12_400,
            file: 'a.md',
            text: '#',
          },
        ],
      },
    ),
    answer([
      thought(
        say(
          '先看笔记里的推导，再对照原始文献。协方差更新有两种常见写法，标准形式在舍入误差下会失去对称性。',
          'First the derivation in the notes, then the original papers. There are two common forms of the update.',
        ),
        18,
      ),
      text(
        say(
          '推导我先对照原始文献核对一遍，再改代码。',
          'I’ll check the derivation against the papers first, then change the code.',
        ),
      ),
      tool('web_search', { query: 'Joseph form covariance update' }),
      tool('read_file', { path: 'notes/kalman-notes.md' }),
      tool(
        'edit_file',
        { path: 'src/filter.py' },
        {
          status: 'error',
          meta: { kind: 'fs', error: say('没有找到要替换的文字', 'The text to replace was not found') },
        },
      ),
      tool(
        'run_command',
        { command: 'make test' },
        {
          status: 'waiting',
          approval: { risk: 'command', title: 'make test', detail: 'make test', cwd: '~/thesis' },
        },
      ),
    ]),
  ])
}

/**
 * Two answers, each with a single text part, that cover much of what Markdown can hold. bigChat
 * takes its text from here, so a change to these strings also changes the length and the content
 * of that chat.
 */
function answerChat(say: Say): Conversation {
  // Rows begin at the left edge because a template string keeps its indentation. The backslashes
  // are doubled for the same kind of reason: \\times yields \times for the formula, while a single
  // one would turn \t into a tab.
  const table = say(
    `| 更新形式 | 保持对称 | 1 万步后的误差 | 每步耗时 |
|---|---|---|---|
| 标准形式 | 否 | $3.1 \\times 10^{-4}$ | 4.2 µs |
| Joseph 形式 | 是 | $2.7 \\times 10^{-10}$ | 6.8 µs |
| 平方根形式 | 是 | $1.9 \\times 10^{-12}$ | 11.5 µs |`,
    `| Update | Stays symmetric | Error after 10k steps | Time per step |
|---|---|---|---|
| Standard | no | $3.1 \\times 10^{-4}$ | 4.2 µs |
| Joseph | yes | $2.7 \\times 10^{-10}$ | 6.8 µs |
| Square root | yes | $1.9 \\times 10^{-12}$ | 11.5 µs |`,
  )
  // The fence is written with escaped backticks, as bare ones would end the template string. The
  // Python inside is consistent with the formula in the answer: solve(S, H @ P) gives S⁻¹HP, whose
  // transpose is the gain PHᵀS⁻¹ as long as P and S are symmetric, and A stands for I − KH.
  const code = `\`\`\`python
def update(x, P, z, H, R):
    """${say('用一次观测 z 更新状态；协方差用 Joseph 形式', 'Takes in one observation z; the covariance keeps the Joseph form')}"""
    S = H @ P @ H.T + R
    K = np.linalg.solve(S, H @ P).T   # ${say('不显式求逆', 'no explicit inverse')}
    A = np.eye(len(x)) - K @ H
    return x + K @ (z - H @ x), A @ P @ A.T + K @ R @ K.T
\`\`\``
  // The first answer joins paragraph, formula, table and code with blank lines so that each stays
  // a block of its own. It has two ways to write a numbered source, [[1]](…) and [2](…). The
  // second answer sets real formulas beside prices such as $5 and $6, which must stay plain text,
  // and puts a code block inside a numbered list.
  return chat('answer', say('平方根形式的误差', 'The square root form'), [
    sent(say('推导对吗？', 'Is the derivation right?')),
    answer([
      text(
        say(
          `推导没有问题，测试也全部通过。**唯一要改的是协方差的更新：**原来的写法在增益 $K_k$ 有舍入误差时会失去对称性[[1]](https://example.edu/a "loses symmetry")，换成 Joseph 形式就稳了：`,
          `The derivation is right and all tests pass. **Only the covariance update has to change:** the old form loses its symmetry when the gain $K_k$ is rounded[[1]](https://example.edu/a "loses symmetry"); the Joseph form — “stabilised” in some books — keeps it:`,
        ) +
          `\n\n$$P_k = (I - K_kH)\\,P_k^-\\,(I - K_kH)^\\top + K_k R\\, K_k^\\top$$\n\n${say('三种写法在同一组数据上的差别[2](https://example.edu/b)：', 'The three forms on the same data[2](https://example.edu/b):')}\n\n${table}\n\n${code}`,
      ),
    ]),
    sent(say('还有什么要注意的？', 'Anything else to mind?')),
    answer([
      text(
        say(
          `## 要注意的几点\n\n1. 初值 $P_0$ 不要取零。\n2. **观测噪声**不能低估。\n   - 用残差检验\n   - 或者用 \`chi2\` 检验\n3. 时间步长要一致：\n   \`\`\`sh\n   make check STEP=0.01\n   \`\`\`\n\n> 稳定性比精度更重要。\n\n- [x] 改写更新\n- [ ] 补一条回归测试\n\n### 延伸阅读\n\n见[这篇综述](https://example.edu/c)，或 https://example.org/kalman。另外，$5 和 $6 都不是公式。`,
          `## A few things to mind\n\n1. Don’t start with $P_0 = 0$.\n2. Never underrate the **measurement noise**.\n   - test the residuals\n   - or run a \`chi2\` test\n3. Keep the time step:\n   \`\`\`sh\n   make check STEP=0.01\n   \`\`\`\n\n> Stability matters more than precision.\n\n- [x] rewrite the update\n- [ ] add a regression test\n\n### Further reading\n\nSee [this review](https://example.edu/c) or https://example.org/kalman. Neither $5 nor $6 is a formula.`,
        ),
      ),
    ]),
  ])
}

function mediaChat(say: Say): Conversation {
  // The English sentence ends in a space so that the copies don't run together; the Chinese one
  // needs none. Sixty copies give 2520 characters in English and 1140 in Chinese.
  const long = say('一段很长的话，用来看看气泡怎样收起来。', 'A long text, to see how the bubble folds. ').repeat(60)
  // The attachments differ in what is known about them: one has a type and a page count, one has
  // an empty type and is truncated, one has neither extra. The picture, the recording and the old
  // video are all in the Markdown of a single text part, not in attachments; the video uses
  // picture syntax and is told apart by its .avi name.
  return chat('media', say('图片、声音和长文字', 'Pictures, sounds and long texts'), [
    sent(long),
    answer([text(say('收到。', 'Got it.'))]),
    sent(say('把这几个文件看一下', 'Have a look at these files'), {
      attachments: [
        {
          id: '1',
          kind: 'file',
          name: 'report.pdf',
          mime: 'application/pdf',
          size: 1_840_000,
          file: 'a.pdf',
          text: 'x',
          pages: 24,
        },
        {
          id: '2',
          kind: 'file',
          name: 'budget-2025-final-final.xlsx',
          mime: '',
          size: 48_000,
          file: 'a.xlsx',
          text: 'x',
          truncated: true,
        },
        { id: '3', kind: 'file', name: 'filter.py', mime: '', size: 820, file: 'a.py', text: 'x' },
      ],
    }),
    answer([
      thought(say('先看报告。', 'The report first.'), 3),
      text(
        `${say('画好了', 'Here it is')}：\n\n![${say('晚霞', 'Evening sky')}](${picture('#e8b45c', '#7a3b5b')})\n\n${say('还有一段录音和一个老格式的视频', 'Also a recording, and a video in an old format')}：\n\n[${say('录音', 'recording')}](https://example.org/a.mp3)\n\n![${say('旧视频', 'old clip')}.avi](zivel-file://att/old.avi)`,
      ),
    ]),
  ])
}

/**
 * Shows a plan that moves on in the middle of an answer. Each planCall carries the full list of
 * steps and not a change to the last one, so any of them can be read without the others.
 */
function planChat(say: Say): Conversation {
  const steps = [
    say('核对推导和原始文献', 'Check the derivation against the papers'),
    say('改成 Joseph 形式', 'Change to the Joseph form'),
    say('运行测试', 'Run the tests'),
    say('整理误差对比表', 'Tidy up the table of errors'),
  ]
  // Steps before done are completed, the one at done is in progress, and the rest are pending.
  // plan(1) gives completed, in_progress, pending, pending; plan(4) would give four completed
  // steps and none in progress.
  const plan = (done: number) =>
    steps.map((step, i) => ({ step, status: i < done ? 'completed' : i === done ? 'in_progress' : 'pending' }))
  const planCall = (done: number) => tool('update_plan', {}, { meta: { kind: 'plan', steps: plan(done) } })
  // The failed check stands between planCall(1) and planCall(2), and a message the user sent
  // meanwhile comes as a steer part inside the answer, not as a message of its own. The output
  // agrees with itself: ten dots, one F and three dots make the 14 collected items.
  return chat('plan', say('计划和检查', 'A plan and a check'), [
    sent(say('按计划做完', 'Work through the plan')),
    answer(
      [
        planCall(0),
        text(say('先核对推导。', 'First the derivation.')),
        planCall(1),
        tool(
          'verify',
          { command: 'make test' },
          {
            status: 'error',
            meta: {
              kind: 'verify',
              ok: false,
              label: say('1 项测试没通过', '1 test failed'),
              command: 'make test',
              cwd: '/home/ding/thesis',
              output: 'collected 14 items\n\ntests/test_filter.py ..........F...\n\nE  assert 0.31 < 0.3',
              problems: ['/home/ding/thesis/tests/test_filter.py:48'],
            },
          },
        ),
        planCall(2),
        { type: 'steer', id: 's', text: say('顺便把图也更新一下', 'Please update the figure too'), at: now },
        text(
          `\`\`\`html\n<!doctype html>\n<title>${say('梯度下降动画', 'Gradient descent, animated')}</title>\n<p>…</p>\n\`\`\``,
        ),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}

/**
 * Makes a chat whose number of turns can be set from the address, with answers of uneven length,
 * so that scrolling meets both short and tall messages.
 */
function longChat(say: Say): Conversation {
  // The 40 applies when turns is absent. An empty value becomes 0, and text that is no number
  // becomes NaN, which Array.from treats as length 0; both give a chat without messages.
  const count = Number(new URLSearchParams(location.search).get('turns') ?? 40)
  const words = say('这是一段用来看滚动的文字，长短不一。', 'Some words to scroll through, now more, now fewer. ')
  // The lengths look random but are the same on each run. The factor runs from 1 to 23: turns 0 to
  // 4 repeat the words 1, 8, 15, 22 and 6 times. As 7 and 23 share no divisor, 23 turns in a row
  // use every length once.
  const messages = Array.from({ length: count }, (_, i) => [
    sent(`${say('第', 'Question ')}${i + 1}${say('个问题', '')}`),
    answer([text(words.repeat(1 + ((i * 7) % 23)))]),
  ])
  // Each turn is a pair of question and answer, and flat() takes away that one level. The default
  // of 40 turns gives 80 messages in order.
  return chat('long', say('很长的对话', 'A long chat'), messages.flat())
}

/** One answer as long as a book chapter. */
function bigChat(say: Say): Conversation {
  // User messages add nothing, and of an answer the first variant counts. The fallback to an empty
  // list covers an answer that has no variant.
  const parts = answerChat(say).messages.flatMap(message =>
    message.role === 'user' ? [] : (message.variants[0]?.parts ?? []),
  )
  // The blank line between the texts keeps Markdown blocks apart, so the heading that opens the
  // second answer does not stick to the code block that ends the first.
  const words = parts.map(part => (part.type === 'text' ? part.text : '')).join('\n\n')
  // repeat drops the fraction, so the result stays near 200,000 characters: a text of 3000 would
  // be repeated 66 times and, with the two line breaks, come to 198,132. The text must not be
  // empty, since dividing by zero gives Infinity and repeat throws on that.
  return chat('big', say('一个很长的回答', 'One long answer'), [
    sent(say('从头讲', 'From the beginning')),
    answer([text(`${words}\n\n`.repeat(200_000 / words.length))]),
  ])
}

/**
 * An answer that failed before it had any parts, so everything there is to show comes from the
 * error fields. The message is translated, while errorDetail is a raw JSON string and the same in
 * both languages.
 */
function errorChat(say: Say): Conversation {
  return chat('error', say('请求太频繁', 'Too many requests'), [
    sent(say('继续', 'Go on')),
    answer([], {
      status: 'error',
      errorKind: 'quota',
      error: say(
        '服务商暂时不接受更多请求，过一会儿再试。',
        'The provider takes no more requests for now. Try again in a while.',
      ),
      errorDetail: '{"error":{"code":429,"message":"rate limit"}}',
    }),
  ])
}
