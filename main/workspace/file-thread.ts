/** What is done with the contents of files. Nobody knows who made them, so that all of it runs in a thread. */
import { workOn } from '../shell/work-on'
import { editOffice } from './files/edit/edit-office'
import { editText, newContent } from './files/edit/new-content'
import { linesOf } from './files/lines-of'
import { searchFolders, searchText } from './files/search/search-folders'
import { joinWord } from './office/edit/join-word'
import { wordBytes } from './office/new-word/write-word'
import { toldFormulas } from './sheets/formulas/told-formulas'
import { doWorkbookWork } from './sheets/workbook-work'

const works = {
  doWorkbookWork,
  editOffice,
  editText,
  joinWord,
  linesOf,
  newContent,
  searchFolders,
  searchText,
  toldFormulas,
  wordBytes,
}

export type FileWorks = typeof works

workOn(works)
