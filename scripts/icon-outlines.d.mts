/*
 * Gives TypeScript the type of the plugin in icon-outlines.mjs.
 */
import type { Plugin } from 'vite'

export function iconOutlines(): Plugin
