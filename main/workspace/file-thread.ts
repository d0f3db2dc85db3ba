/** What is done with the contents of files. Nobody knows who made them, so that all of it runs in a thread. */

import {
  acceptedWord,
  doWorkbookWork,
  toldBesideText,
  toldCharts,
  toldFormulas,
  toldRevisions,
  wordBytes,
} from '../documents'
import { workOn } from '../shell/work-on'
import { checkJsonText } from './checks/check-json'
import { scriptForm } from './checks/script-form'
import { innerFile, keysInside } from './disk/inner-files'
import { zipText } from './disk/zip-files'
import { editOffice } from './files/edit/edit-office'
import { editText, newContent } from './files/edit/new-content'
import { linesOf } from './files/lines-of'
import { searchFolders, searchText } from './files/search/search-folders'
import { withoutEdit } from './undo/without-edit'

const works = {
  acceptedWord,
  checkJsonText,
  doWorkbookWork,
  editOffice,
  editText,
  innerFile,
  keysInside,
  linesOf,
  newContent,
  scriptForm,
  searchFolders,
  searchText,
  toldBesideText,
  toldCharts,
  toldRevisions,
  toldFormulas,
  withoutEdit,
  wordBytes,
  zipText,
}

export type FileWorks = typeof works

workOn(works)
