/** What the demo's scripts ask of the model themselves, through a sub-agent or a reminder, and its answers. */
export const ownPrompts = new Map([
  [
    'Four of us go to the lake by train. How long does it take, and what does it cost?',
    '#think Two hours and ten minutes, one change. Four return tickets at 43 euros. #wait 2500 #say Train: 2 h 10 min, 172 euros for four. The last kilometre is on foot.',
  ],
  [
    'Four of us go to the lake by car. How long does it take, and what does it cost?',
    '#think 140 km each way at 0.30 a kilometre, and three days of parking at 8. #wait 4000 #say Car: 1 h 50 min, 108 euros for four with parking. Room for the tent.',
  ],
  [
    'Four of us go to the lake by bus. How long does it take, and what does it cost?',
    '#think Only two a day, and the luggage costs extra. #wait 5500 #say Bus: 3 h 20 min, 96 euros for four. It leaves twice a day.',
  ],
  [
    '四个人坐火车去湖边，要多久，花多少钱？',
    '#think 两小时十分，要换乘一次。四张往返票，每张 160 元。 #wait 2500 #say 火车：2 小时 10 分，四个人 640 元，最后一公里要步行。',
  ],
  [
    '四个人自驾去湖边，要多久，花多少钱？',
    '#think 单程 140 公里，每公里一元，再加三天的停车费。 #wait 4000 #say 自驾：1 小时 50 分，连停车 400 元，帐篷放得下。',
  ],
  [
    '四个人坐大巴去湖边，要多久，花多少钱？',
    '#think 一天只有两班，行李另外收费。 #wait 5500 #say 大巴：3 小时 20 分，四个人 360 元，一天两班。',
  ],
  ['Tell me that the tea is ready.', '#say Your tea is ready. This message came by itself.'],
  ['告诉我茶泡好了。', '#say 茶泡好了。这条消息是到时间自己来的。'],
])
