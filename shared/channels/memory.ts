import { ask } from './row'

export const memoryRequests = {
  memoryList: ask('memory:list', []),
  memorySave: ask('memory:save'),
  memoryAdd: ask('memory:add'),
  memoryDelete: ask('memory:delete'),
  memoryClear: ask('memory:clear'),
  memoryUndo: ask('memory:undo'),
  memoryReveal: ask('memory:reveal'),
  memoryLearn: ask('memory:learn'),
  memoryPreview: ask('memory:preview', null),
  memoryNeedsTidy: ask('memory:needsTidy', null),
  memoryLastLearn: ask('memory:lastLearn', null),
  memoryTidy: ask('memory:tidy'),
}
