/*
 * Makes the template works callable by name, as `writeDeck` does with 'write'.
 */
import { inThread } from '../../../shell'
import type { TemplateWorks } from './template-thread'

export const workOnTemplate = inThread<TemplateWorks>(() => import('./template-thread?thread-file'))
