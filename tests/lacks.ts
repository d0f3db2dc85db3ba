const onWindows = process.platform === 'win32'

/** What this system lacks. Tests that need it are left out there: `test.skipIf(lacks.links)(…)`. */
export const lacks = {
  /** Symbolic links. On Windows only administrators may make them. */
  links: onWindows,
  /** Modes of files. On Windows a file is as private as the folder that it lies in. */
  modes: onWindows,
  /** Files whose names hold a line break, a quotation mark or the like. */
  anyName: onWindows,
  /** Git, which Wine has not. */
  git: onWindows,
  /** A POSIX shell and its tools, and signals. */
  shell: onWindows,
}
