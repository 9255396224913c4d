import "./shared-globals"; // first, because the database looks at them as it loads
import "fake-indexeddb/auto";
import { configure } from "@testing-library/dom";
import { PATIENCE } from "./patience";

configure({ asyncUtilTimeout: PATIENCE });
