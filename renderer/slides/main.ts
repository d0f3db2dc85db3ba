/*
 * Sets the handler for slides jobs before it calls `ready`.
 */
import './slides.css'
import { bridge } from './bridge'
import { handleSlidesJob } from './jobs'

bridge().onJob(handleSlidesJob)
bridge().ready()
