/*
 * Gives TypeScript the type of the plugin in bundled.mjs.
 */
import type { Plugin } from 'vite'

export function bundled(): Plugin
