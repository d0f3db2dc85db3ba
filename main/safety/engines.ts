/** Where the engines lie that read commands. The code that uses them comes with the first turn. */
export const engines = { folder: '' }
