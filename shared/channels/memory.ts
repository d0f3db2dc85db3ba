import type {
  LearnJob,
  LearnReport,
  LearnResult,
  MemoryChange,
  MemoryListing,
  TidyRequest,
  TidyResult,
  UndoResult,
} from '../memory'
import { ask } from './row'

/** Long-term memory. A change answers null when there was nothing to change. */
export const memoryRequests = {
  memoryList: ask<[], MemoryListing>('memory:list'),
  /** An empty body deletes the file. */
  memorySave: ask<[path: string, body: string, description: string], MemoryChange | null>('memory:save'),
  memoryAdd: ask<[path: string, text: string], MemoryChange | null>('memory:add'),
  memoryDelete: ask<[path: string], MemoryChange | null>('memory:delete'),
  memoryClear: ask<[], true>('memory:clear'),
  memoryUndo: ask<[changeId: string], UndoResult>('memory:undo'),
  /** Shows the folder. Answers what went wrong, or an empty text. */
  memoryReveal: ask<[], string>('memory:reveal'),
  memoryLearn: ask<[job: LearnJob], LearnResult>('memory:learn'),
  /** What a model on this computer, or any other, is told of the user. */
  memoryPreview: ask<[local: boolean], string>('memory:preview'),
  memoryNeedsTidy: ask<[], string[]>('memory:needsTidy'),
  memoryLastLearn: ask<[], LearnReport | null>('memory:lastLearn'),
  memoryTidy: ask<[request: TidyRequest], TidyResult>('memory:tidy'),
}
