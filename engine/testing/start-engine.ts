import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { Connection } from 'engine/objects/connection';
import { setConnection } from 'engine/objects/current-connection';
import { Clock } from 'engine/service/clock';
import { type Parts, registerParts } from 'engine/service/parts';
import { Service } from 'engine/service/service';
import { WorkNotes } from 'engine/service/work-notes';
import { DirectRoad } from './direct-road';

export interface TestEngine {
  /** A new project folder, removed at the end. */
  readonly folder: string;
  /** Another one after the first was killed. */
  readonly service: Service;
  readonly parts: Parts;
  readonly connection: Connection;
  readonly road: DirectRoad;
  /** Stands still: `await clock.advance(seconds)` moves it and lets both halves do what is due. */
  readonly clock: Clock;
  /** Resolves when nothing is on its way between the halves, nothing is being computed, and no event waits for its turn. */
  settle(): Promise<void>;
  /** The page has died and another one comes: everything in the service that needs no page goes on. */
  reloadPage(): void;
  stop(): Promise<void>;
}

/** Starts both halves of the engine in this process, on a temporary folder and a clock that tests advance. */
export function startEngine(
  options: {
    speed?: number;
    folder?: string;
    workerScript?: URL;
    pluginScript?: URL;
    notes?: string;
    register?: (service: Service) => Parts;
  } = {},
): TestEngine {
  const folder = options.folder ?? fs.mkdtempSync(path.join(os.tmpdir(), 'engine-'));
  const clock = new Clock(options.speed ?? 0);
  let parts: Parts;
  const startService = (): Service => {
    const service = new Service(clock, line => console.error(line));
    service.workerScript = options.workerScript;
    service.pluginScript = options.pluginScript;
    service.notes = options.notes ? WorkNotes.inFile(options.notes) : new WorkNotes();
    parts = (options.register ?? registerParts)(service);
    service.die = () => {
      clock.stop();
      parts.files.drop();
      road.cut('The recording engine has ended unexpectedly.');
    };
    return service;
  };
  let road = new DirectRoad(startService);
  const connect = () => {
    const connection = new Connection(road);
    setConnection(connection);
    return connection;
  };
  let connection = connect();

  const settle = async () => {
    do {
      // Twice: what one half does in its turn may reach the other only in the next.
      await new Promise(resolve => setImmediate(resolve));
      await new Promise(resolve => setImmediate(resolve));
    } while (!connection.turns.isEmpty || !road.isEmpty || !parts.calculations.isIdle);
  };
  clock.settle = settle;

  return {
    folder,
    get service() {
      return road.service;
    },
    get parts() {
      return parts;
    },
    get connection() {
      return connection;
    },
    get road() {
      return road;
    },
    clock,
    settle,
    reloadPage: () => {
      const { service } = road;
      road.leave();
      road = new DirectRoad(startService, service);
      connection = connect();
    },
    stop: async () => {
      await settle();
      road.service.disconnect();
      parts.close();
      clock.stop();
      setConnection(undefined);
      if (!options.folder) fs.rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
    },
  };
}
