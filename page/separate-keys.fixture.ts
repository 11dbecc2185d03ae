// A setup file of the page's tests: the last key of one test isn't the first half of a double press in the next.
import { beforeEach } from "vitest";

beforeEach(() => void dispatchEvent(new Event("input")));
