/*
 * Connects the bridge to the running jobs, and reports ready after its handlers are set.
 */
import './studio.css'
import { bridge } from './bridge'
import { handleStudioJob, runningJobs } from './jobs'

bridge().onJob(handleStudioJob)
bridge().onCancel(id => runningJobs.get(id)?.cancel())
bridge().onFrame((id, _index, frame) => runningJobs.get(id)?.receive(frame))
bridge().ready()
