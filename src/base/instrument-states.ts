/** What a second-generation instrument answers to a state query. There is no state 3. */
export enum OrvexInstrumentState {
  Bootloader = 0,
  Measurement = 1,
  Command = 2,
  DataRetrieval = 4,
  Confirmation = 5,
  FTP = 6,
}

/** What a first-generation instrument answers to a state query. There is no state 3. */
export enum TesselInstrumentState {
  upgrade = 0,
  Measurement = 1,
  Command = 2,
  Retrieval = 4,
  Confirmation = 5,
}
