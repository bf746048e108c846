/** Whether the 2D horizontal profiler measures its beams at once or one after the other. */
export enum MultiplexorSelection {
  BeamsInParallel = 0,
  BeamsInSequence = 1,
}
