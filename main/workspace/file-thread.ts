/** What is done with the contents of files. Nobody knows who made them, so that all of it runs in a thread. */

import { workOn } from '../shell/work-on'
import { checkJsonText } from './checks/check-json'
import { scriptForm } from './checks/script-form'
import { innerFile, keysInside } from './disk/inner-files'
import { zipText } from './disk/zip-files'
import { editText, newContent } from './files/edit/new-content'
import { linesOf } from './files/lines-of'
import { searchFolders, searchText } from './files/search/search-folders'
import { withoutEdit } from './undo/without-edit'

const works = {
  checkJsonText,
  editText,
  innerFile,
  keysInside,
  linesOf,
  newContent,
  scriptForm,
  searchFolders,
  searchText,
  withoutEdit,
  zipText,
}

export type FileWorks = typeof works

workOn(works)
